/** Texts and parts of them, which can follow "that" themselves: "add that clause about pets". */
const part =
  /^(clause|rule|section|part|one|bit|line|paragraph|sentence|passage|table|list|heading|text|information|stuff)\b(?! (is|are|was|were|will|can|must|may|has|have)\b)/i;

/** What begins a statement; a verb right after "that" only says what the text is to do. */
const subject =
  /^(the|an?|our|my|your|their|his|her|its|we|I|you|they|he|she|it|there|this|these|all|every\w*|each|no|nobody|nothing|any\w*|on|in|at|from|as|if|because|\p{Lu}[\p{L}\d]+|\d+|[\p{L}-]+( [\p{L}-]+){0,3} (is|are|was|were|will|can|cannot|must|may|should|has|have|had|does|do|needs?|costs?))\b/u;

const writing = '(?:추가|넣|덧붙|적|써|쓰|명시|밝혀|언급|남겨)';
/** How a statement is handed on in Korean, and the ending that it has by itself. */
const handedOn = [
  [/다(?:고|는)$/, '다'],
  [/이라(?:고|는)$/, '이다'],
  [/라(?:고|는)$/, '다'],
] as const;

/** What an order to write says word for word: "the office is closed" in "add that the office is closed". */
export function dictatedStatement(order: string): string | undefined {
  const text = order.trim().replace(/[.!?~]+$/, '');
  const [, quoted] =
    /^(?:add|insert|append|include|write|put)(?: the (?:sentence|words|line|text))?:? ["“](.+)["”]$/i.exec(
      text,
    ) ?? [];
  if (quoted) return quoted;
  const [, said = ''] =
    /^(?:add|include|insert|append|mention|write|note|say|state)(?: \w+)? that (.+)$/i.exec(text) ?? [];
  if (said) return part.test(said) ? undefined : asSentence(said);
  const [, statement = ''] =
    new RegExp(`^(.+(?:다|라)고) ?(?:좀 |도 )?${writing}\\S*( ?(?:줘|주세요|주십시오|줄래요?))?$`).exec(
      text,
    ) ??
    new RegExp(
      `^(.+(?:다|라)는) (?:내용|점|것|사실|문장|말|문구)(?:을|를|도)? ?${writing}\\S*( ?(?:줘|주세요|주십시오|줄래요?))?$`,
    ).exec(text) ??
    [];
  // "Write 'Monday' there" names what it replaces.
  return /[은는이가에도] /.test(statement) && !/(문장|문단|부분|제목|이걸|이거|이것)[을를]? /.test(statement)
    ? koreanStatement(statement)
    : undefined;
}

/** What a text is to say, by the order for it: "a notice that the office is closed on Friday". */
export function orderedStatement(order: string): string | undefined {
  const text = order.trim().replace(/[.!?~]+$/, '');
  const [, said = ''] =
    /\b(?:that|saying(?: that)?|to say(?: that)?|(?:telling|informing) [\p{L} ]+? that) (.+)$/iu.exec(text) ??
    [];
  if (said) return subject.test(said) ? asSentence(said) : undefined;
  const [, statement = ''] =
    /^(.+(?:다|라)는)(?: 내용의?| 것을 알리는)? [^\s]+$/.exec(text) ??
    /^(.+(?:다|라)고) (?:알리는|알려 주는|하는|말하는|전하는)(?: 내용의?)? [^\s]+$/.exec(text) ??
    [];
  return statement ? koreanStatement(statement) : undefined;
}

function koreanStatement(handed: string): string | undefined {
  const [pattern, ending = ''] = handedOn.find(([pattern]) => pattern.test(handed)) ?? [];
  return pattern && asSentence(handed.replace(pattern, ending));
}

export function asSentence(text: string): string {
  return `${text.charAt(0).toUpperCase()}${text.slice(1)}${/[.!?]$/.test(text) ? '' : '.'}`;
}
