/** The account of the sample database server. */
export const SAMPLE_LOGIN = { username: 'analyst', password: 'torvan-sample' };
