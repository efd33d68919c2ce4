/** Before these words, "that" points at a part of a text and begins no statement: "add that clause about pets". */
const textPart =
  /^(clause|rule|section|part|one|bit|line|paragraph|sentence|passage|table|list|heading|text|information|stuff)\b(?! (is|are|was|were|will|can|must|may|has|have)\b)/i;

/** How a statement begins. A verb right after "that" describes the text instead: "a letter that ends the lease". */
const statementStart =
  /^(the|an?|our|my|your|their|his|her|its|we|I|you|they|he|she|it|there|this|these|all|every\w*|each|no|nobody|nothing|any\w*|on|in|at|from|as|if|because|\p{Lu}[\p{L}\d]+|\d+|[\p{L}-]+( [\p{L}-]+){0,3} (is|are|was|were|will|can|cannot|must|may|should|has|have|had|does|do|needs?|costs?))\b/u;

const writing = '(?:추가|넣|덧붙|적|써|쓰|명시|밝혀|언급|남겨)';
/** The endings of reported statements in Korean, and those of the same statements on their own. */
const reportedEndings = [
  [/다(?:고|는)$/, '다'],
  [/이라(?:고|는)$/, '이다'],
  [/라(?:고|는)$/, '다'],
] as const;

/** The statement that an order dictates: "the office is closed" in "add that the office is closed". */
export function dictatedStatement(order: string): string | undefined {
  const text = order
    .trim()
    .replace(/[.!?~]+$/, '')
    .replace(/^(여기|(이|맨) ?(뒤|아래|밑|끝|다음))에(다가?)? /, '');
  const [, quoted] =
    /^(?:add|insert|append|include|write|put)(?: the (?:sentence|words|line|text))?:? ["“](.+)["”]$/i.exec(
      text,
    ) ?? [];
  if (quoted) return quoted;
  const [, said = ''] =
    /^(?:add|include|insert|append|mention|write|note|say|state)(?: \w+)? that (.+)$/i.exec(text) ?? [];
  if (said) return textPart.test(said) ? undefined : asSentence(said);
  const [, statement = ''] =
    new RegExp(`^(.+(?:다|라)고) ?(?:좀 |도 )?${writing}\\S*( ?(?:줘|주세요|주십시오|줄래요?))?$`).exec(
      text,
    ) ??
    new RegExp(
      `^(.+(?:다|라)는) (?:내용|점|것|사실|문장|말|문구)(?:을|를|도)? ?${writing}\\S*( ?(?:줘|주세요|주십시오|줄래요?))?$`,
    ).exec(text) ??
    [];
  // An order to rewrite a certain sentence or part dictates no new statement.
  return /[은는이가에도] /.test(statement) && !/(문장|문단|부분|제목|이걸|이거|이것)[을를]? /.test(statement)
    ? koreanStatement(statement)
    : undefined;
}

/** The statement that a requested text has to make: "the office is closed" in "a notice that the office is closed". */
export function orderedStatement(order: string): string | undefined {
  const text = order.trim().replace(/[.!?~]+$/, '');
  const [, said = ''] =
    /(?:\b(?:that|saying(?: that)?|to say(?: that)?|(?:telling|informing) [\p{L} ]+? that)|:) (.+)$/iu.exec(
      text,
    ) ?? [];
  if (said) return statementStart.test(said) ? asSentence(said) : undefined;
  const [, statement = ''] =
    /^(.+(?:다|라)는)(?: 내용의?| 것을 알리는)? [^\s]+$/.exec(text) ??
    /^(.+(?:다|라)고) (?:(?:알리는|알려 주는|하는|말하는|전하는)(?: 내용의?)? )?[^\s]+$/.exec(text) ??
    [];
  return statement ? koreanStatement(statement) : undefined;
}

/** How an order hands on what somebody else is asked for, and how one asks for it oneself. */
const reportedWishes = [
  [/달라(?:고|는)$/, '주세요.'],
  [/말라(?:고|는)$/, '말아 주세요.'],
  [/(?<=[하오가보내])라(?:고|는)$/, '세요.'],
  [/(?<=[하가나])자(?:고|는)$/, '시죠.'],
  [/냐(?:고|는)$/, '나요?'],
] as const;

/** What is handed on to somebody else, as one says it to them: "고장 났습니다." for "고장 났다고". */
export function koreanMessage(handed: string): string | undefined {
  const [wish, ending = ''] = reportedWishes.find(([pattern]) => pattern.test(handed)) ?? [];
  if (wish) return handed.replace(wish, ending);
  const stem = koreanStatement(handed)?.replace(/다\.$/, '').normalize('NFD');
  if (!stem) return undefined;
  const polite = /[\u11a8-\u11c2]\u1102\u1173\u11ab$/.test(stem)
    ? `${stem.slice(0, -3)}습니다.`
    : /[\u1161-\u1175\u11ab\u11af]$/.test(stem)
      ? `${stem.replace(/[\u11ab\u11af]$/, '')}\u11b8니다.`
      : `${stem}습니다.`;
  return polite.normalize('NFC');
}

function koreanStatement(handed: string): string | undefined {
  const [pattern, ending = ''] = reportedEndings.find(([pattern]) => pattern.test(handed)) ?? [];
  return pattern && asSentence(handed.replace(pattern, ending));
}

export function asSentence(text: string): string {
  return `${text.charAt(0).toUpperCase()}${text.slice(1)}${/[.!?]$/.test(text) ? '' : '.'}`;
}
