/** How the tokens and keys of well-known services look, as these have published it. Capitals count. */
const publishedForms = [
  // Clouds.
  String.raw`A(KIA|SIA)[A-Z0-9]{16}|AIza[\w-]{35}|GOCSPX-[\w-]{20}|ya29\.[\w-]{20}|do[op]_v1_[a-f0-9]{64}`,
  // Where programs are kept.
  String.raw`gh[oprsu]_\w{36}|github_pat_\w{22}|gl(pat|dt|rt|ptt|soat|cbt)-[\w-]{20}|ATATT3\w{20}|ATBB\w{24}`,
  String.raw`npm_[A-Za-z0-9]{36}|pypi-AgE[\w-]{20}|dckr_pat_[\w-]{20}|rubygems_[a-f0-9]{48}|hf_[A-Za-z]{30}`,
  // Messages and mail.
  String.raw`xox[abeoprs]-[\w-]{10}|xapp-[\w-]{20}|SG\.[\w-]{16,}\.[\w-]{20}|key-[a-f0-9]{32}|SK[a-f0-9]{32}`,
  String.raw`[0-9]{8,10}:AA[\w-]{33}|hooks\.slack\.com/services/T\w+/B\w+/\w+|discord(app)?\.com/api/webhooks/[0-9]+/\w`,
  // Payments and shops.
  String.raw`[sr]k_(live|test)_\w{20}|whsec_\w{24}|sq0(atp|csp)-[\w-]{22}|shp(at|ca|pa|ss)_[a-f0-9]{32}`,
  // Language models and others.
  String.raw`sk-[\w-]{20}|xai-\w{40}|gsk_\w{40}|r8_\w{37}|lin_api_\w{32}|PMAK-[a-f0-9-]{50}|dapi[a-f0-9]{32}|hvs\.[\w-]{24}`,
  // Signed tokens, as pages and services hand them to each other.
  String.raw`eyJ[\w-]+\.eyJ`,
];

/** What secrets are called. A `publicKeyToken` is public. */
const name = [
  String.raw`(pass(word|wd|phrase)?|pwd|secret|credentials?|_auth|(\b|[^y])token`,
  '(api|access|account|auth|private|secret|signing)[_-]?key',
  '비밀번호|비번|패스워드|암호|토큰|(api|인증|비밀) ?키)',
].join('|');
const rest = String.raw`[^\s"'\x60<>(){}\[\],;$]*`;
/** Has a letter, and a digit or a sign between letters: mere words are names, types and examples. */
const value = `${rest}([a-z]${rest}[0-9]|[0-9]${rest}[a-z]|[a-z0-9][!#%&*+@^~][a-z0-9])${rest}`;

/** Patterns for ripgrep, ignoring the case, that find lines with passwords, keys and tokens. */
export const secretLines = [
  // In programs and JSON, in settings, in XML.
  String.raw`${name}["']?\s*(=>?|:|,)\s*["']${value}["']`,
  String.raw`${name}\s*[:=]\s*${value}\s*$`,
  `${name}>${value}<`,
  // Variables of the environment, where a word is a value: "DB_PASSWORD=correcthorse".
  String.raw`(?-i:^\s*(export |set |- |ENV )?[A-Z0-9_]*(PASSWORD|PASSWD|SECRET|TOKEN|API_KEY))=["']?[^\s"'$<{]{6,}["']?\s*$`,
  // For databases and the like: "Server=db;Password=…", "postgres://shop:…@db".
  String.raw`${name}=[^\s"';&$<{]{6,}[;"']`,
  String.raw`://[^\s/:@'"$<{]*:[^\s/@'"$<{]+@`,
  // Sent with requests.
  String.raw`\bauthorization["']?\s*[:=,]\s*["']?(basic|bearer|token) [\w+/=.~-]{12}`,
  String.raw`\bcurl .*(-u|--user) ?["']?[^\s:"'$<{]+:[^\s"'$<{]{4}`,
  '---- ?BEGIN [A-Z0-9 ]*PRIVATE KEY|PuTTY-User-Key-File|AGE-SECRET-KEY-1',
  // The tokens of well-known services begin alike.
  ...publishedForms.map((form) => String.raw`(?-i:\b(${form}))`),
];
