/** What secrets are called. A `publicKeyToken` is public. */
const name = [
  String.raw`(pass(word|wd|phrase)?|pwd|secret|credentials?|_auth|(\b|[^y])token`,
  '(api|access|account|auth|private|secret|signing)[_-]?key',
  '비밀번호|비번|패스워드|암호|토큰|(api|인증|비밀) ?키)',
].join('|');
const rest = String.raw`[^\s"'\x60<>(){}\[\],;$]*`;
/** Has a letter and a digit: mere words are names, types and examples. */
const value = `${rest}([a-z]${rest}[0-9]|[0-9]${rest}[a-z])${rest}`;

/** Patterns for ripgrep, ignoring the case, that find lines with passwords, keys and tokens. */
export const secretLines = [
  // In programs and JSON, in settings, in XML.
  String.raw`${name}["']?\s*(=>?|:|,)\s*["']${value}["']`,
  String.raw`${name}\s*[:=]\s*${value}\s*$`,
  `${name}>${value}<`,
  // For databases: "Server=db;Password=…", "postgres://shop:…@db".
  String.raw`${name}=[^\s"';&$<{]{6,}[;"']`,
  String.raw`://[^\s/:@'"$<{]*:[^\s/@'"$<{]+@`,
  '-----BEGIN [A-Z ]*PRIVATE KEY',
  // The tokens of well-known services begin alike.
  String.raw`\b(AKIA\w{16}|AIza[\w-]{35}|gh[opsu]_\w{36}|github_pat_\w{22}|glpat-[\w-]{20})`,
  String.raw`\b(npm_[a-z0-9]{36}|xox[abps]-[\w-]{10}|sk-[\w-]{20}|eyJ[\w-]+\.eyJ)`,
];
