/** Whoever tries the service's own database server signs in so. */
export const SAMPLE_LOGIN = { username: 'analyst', password: 'torvan-sample' };
