const AREA_CODES = '02 031 032 033 041 042 043 044 051 052 053 054 055 061 062 063 064'.split(' ');
const MOBILE_PREFIXES = '010 011 016 017 018 019 070'.split(' ');
const ELEVEN_DIGIT_PREFIXES = ['010', '070'];

const MAX_DIGITS = 11;

/** Adds hyphens to a Korean phone number that may be incomplete. Other numbers stay plain digits. */
export function formatPhoneNumber(text: string): string {
  const digits = normalizePhoneDigits(text);
  const prefix = findPhonePrefix(digits);
  if (!prefix || digits.length <= prefix.length) return digits;

  const rest = digits.slice(prefix.length);
  if (rest.length <= 3) return `${prefix}-${rest}`;
  const middle = rest.length <= 7 ? 3 : 4;
  return `${prefix}-${rest.slice(0, middle)}-${rest.slice(middle)}`;
}

export function isValidPhoneNumber(text: string): boolean {
  const digits = normalizePhoneDigits(text);
  const prefix = findPhonePrefix(digits);
  if (!prefix) return false;
  if (ELEVEN_DIGIT_PREFIXES.includes(prefix)) return digits.length === 11;
  const subscriberDigits = digits.length - prefix.length;
  return subscriberDigits === 7 || subscriberDigits === 8;
}

function normalizePhoneDigits(text: string): string {
  return text.replace(/\D/g, '').slice(0, MAX_DIGITS);
}

function findPhonePrefix(digits: string): string | undefined {
  return [...AREA_CODES, ...MOBILE_PREFIXES].find((prefix) => digits.startsWith(prefix));
}
