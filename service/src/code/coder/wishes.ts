/** What a person may want of the agent. */
export type Wish =
  | { kind: 'list' | 'test' | 'undo' }
  /** Without a name the kind of file decides. */
  | { kind: 'make'; isPage: boolean; name?: string; says?: string; greets?: string }
  | { kind: 'replace'; from: string; to: string };

const NAME = /(?:^|[\s"'“‘`(])([\p{L}\p{N}_-][\p{L}\p{N}_./-]*\.[a-z]\w{0,9})(?![\w.])/u;
const QUOTED = /["“«]([^"”»]+)["”»]|(?:^|\s)['‘`]([^'’`]+)['’`]/;

const patterns: { wish(match: RegExpExecArray, prompt: string): Wish; pattern: RegExp }[] = [
  {
    pattern: /\b(undo|revert|take (that|it) back)\b|되돌려|되돌리|원래대로|취소해/i,
    wish: () => ({ kind: 'undo' }),
  },
  {
    pattern: /\b(?:run|start|do)\b.*\btests?\b|테스트.*(?:돌려|돌리|실행|해\s?[줘봐])/i,
    wish: () => ({ kind: 'test' }),
  },
  {
    pattern:
      /\b(?:replace|change|rename)\s+(?:all\s+|every\s+|the name\s+)?(.+?)\s+(?:by|with|to|into)\s+(.+?)(?:\s+(?:everywhere|in (?:all|every|the|this)\b.*))?[.!]*$/i,
    wish: replacing,
  },
  {
    pattern:
      /^(?:모든\s+|이름\s+)?(.+?)(?:을|를)\s+(?:모두\s+|전부\s+|다\s+)?(.+?)(?:으로|로)\s+(?:모두\s+|전부\s+|다\s+)?(?:바꿔|바꾸|고쳐|변경|교체)/,
    wish: replacing,
  },
  {
    pattern:
      /\b(?:make|create|write|add|build)\b.*\b(?:page|file|website|note)\b|(?:페이지|파일|메모).*(?:만들|써|작성)|(?:만들|써|작성).*(?:페이지|파일|메모)/i,
    wish: (_match, prompt) => making(prompt),
  },
  {
    pattern:
      /\bwhat(?:'s|’s| is| are)\b.*\b(?:folder|directory|here|project|files)\b|\b(?:list|show)\b.*\bfiles\b|(?:폴더|여기|프로젝트|파일).*(?:뭐|뭔|무엇|무슨|어떤|알려|보여)/i,
    wish: () => ({ kind: 'list' }),
  },
];

export function wishOf(prompt: string): Wish | undefined {
  const text = prompt.trim();
  for (const { pattern, wish } of patterns) {
    const match = pattern.exec(text);
    if (match) return wish(match, text);
  }
  return undefined;
}

function replacing([, from = '', to = '']: RegExpExecArray): Wish {
  return { kind: 'replace', from: unquoted(from), to: unquoted(to) };
}

function making(prompt: string): Wish {
  const name = NAME.exec(prompt)?.[1];
  const greets = firstOf(/\bgreets?\s+([^.,!]+)/i, /([^\s"]+?)(?:에게|한테|께)\s*인사/)(prompt);
  const quoted = QUOTED.exec(prompt);
  const says =
    quoted?.[1] ??
    quoted?.[2] ??
    firstOf(
      /\b(?:says?|saying|reads?|containing|with the text)\s+(.+?)[.]*$/i,
      /(?:만들어서?|만들고|파일에|페이지에|메모에)\s+(.+?)(?:이라고|라고)\s/,
      /^(.+?)(?:이라고|라고)\s/,
    )(prompt);
  return {
    kind: 'make',
    isPage: name ? /\.html?$/.test(name) : /\b(?:page|website)\b|페이지/i.test(prompt),
    ...(name && { name }),
    ...(greets ? { greets: unquoted(greets) } : says && { says }),
  };
}

function firstOf(...patterns: RegExp[]): (text: string) => string | undefined {
  return (text) => patterns.map((pattern) => pattern.exec(text)?.[1]).find(Boolean);
}

function unquoted(text: string): string {
  return text.trim().replace(/^["'“‘`«]|["'”’`»]$/g, '');
}
