export const REDACTED = '[redacted]';

const SECRET_KEY = /authorization|cookie|password|secret|credential|signature|verification/i;
const SECRET_PARAMETER =
  /([?&#](?:access_token|refresh_token|id_token|token|verification_code|X-Amz-Credential|X-Amz-Signature)=)[^&#\s]*/gi;

/** Whether the value must be masked. Booleans such as `hasToken` are not secret. */
export function isSecretKey(key: string, value: unknown): boolean {
  if (key === 'tokenName') return false;
  if (SECRET_KEY.test(key)) return true;
  if (!/token/i.test(key)) return false;
  return value !== undefined && value !== null && typeof value !== 'boolean' && typeof value !== 'number';
}

export function redactUrlSecrets(text: string): string {
  return text.replace(SECRET_PARAMETER, `$1${REDACTED}`);
}
