const SECRET_PARAMETERS = ['access_token', 'refresh_token', 'id_token', 'token', 'verification_code'];
const SECRET_IN_TEXT = new RegExp(`(${SECRET_PARAMETERS.join('|')})=[^&#]*`, 'g');

/** Removes tokens from a link before it is logged. */
export function maskSensitiveUrl(url: string): string {
  const parsed = URL.parse(url);
  if (!parsed) return url.replace(SECRET_IN_TEXT, '$1=***');
  for (const name of SECRET_PARAMETERS) {
    if (parsed.searchParams.has(name)) parsed.searchParams.set(name, '***');
  }
  parsed.hash = parsed.hash.replace(SECRET_IN_TEXT, '$1=***');
  return parsed.href;
}
