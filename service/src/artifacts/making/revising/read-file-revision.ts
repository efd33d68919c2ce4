import { asksForChange, type Revision, readRevision } from '../../../canvases/revising/read-revision.ts';

/** The changes that people can ask for in a created file. */
export type FileRevision =
  | Exclude<Revision, { kind: 'table' }>
  /** Adds a row after the selected ones. `isTotal`: it gets the sums of the columns. */
  | { kind: 'addRow'; cells: string[]; isTotal: boolean }
  | { kind: 'deleteRows' }
  /** Multiplies numbers, or adds to them. */
  | { kind: 'calculate'; factor: number; summand: number };

/**
 * Reads a request for a change of selected cells or of a text. Returns `unknown` if it is not understood, and undefined if
 * it is a question.
 */
export function readFileRevision(request: string, isOfCells: boolean): FileRevision | 'unknown' | undefined {
  const text = request
    .trim()
    .replace(/^((can|could|would) you |please )+/i, '')
    .replace(/[\s.!?~]+$/, '');
  const own = asksForChange(request) ? readOwn(text, isOfCells) : undefined;
  if (own) return own;
  const revision = readRevision(request);
  return typeof revision === 'object' && revision.kind === 'table' ? 'unknown' : revision;
}

/** What only files can be asked for. */
function readOwn(text: string, isOfCells: boolean): FileRevision | undefined {
  return (
    readRows(text) ?? readWhole(text) ?? (isOfCells ? (readCalculation(text) ?? readValue(text)) : undefined)
  );
}

function readRows(text: string): FileRevision | undefined {
  if (
    /^((이|그|저|선택한|고른) ?)?(행|줄)들?(을|를)? ?(모두 |다 )?(삭제|지워|지우|없애|빼)/.test(text) ||
    /^(delete|remove|drop) (this|these|the)( selected)? (rows?|lines?)$/i.test(text)
  )
    return { kind: 'deleteRows' };
  const [order = '', ...rest] = text.split(/[:：]\s*/);
  const [, before] =
    /^(.*?)(?:(?<!\p{L})[새빈] ?)?(?:(?<!\p{L})|(?<=[새빈계]))행(?:으로|을|를)?(?: (?:하나|한 줄)(?:를|을)?)? ?(?:더 )?(?:추가|넣|삽입|만들)/u.exec(
      order,
    ) ?? [];
  const [, after] =
    /^(?:add|insert|append) (?:an?|another|one|the) (?:(?:new|more|empty|blank) )?row\b(.*)$/i.exec(order) ??
    [];
  const [, total] =
    /^(?:add|insert|append) (?:an?|the) (total|sum)s?(?: row)?\b/i.exec(order) ??
    /^(합계|총계|총합)(?:를|을|도)? ?(?:추가|넣|구해|계산|더해)/.exec(order) ??
    [];
  const [, inserted] = /^(?:add|insert|append) (.+) as an? (?:new )?row$/i.exec(order) ?? [];
  const said = total ?? before ?? after ?? inserted;
  if (said === undefined) return undefined;
  const cells = valuesIn(rest.join(': ') || said.trim().replace(aroundRow, '').trim());
  const isTotal = cells.length === 1 && /^(합계|총계|총합|total|sum)$/i.test(cells[0] ?? '');
  return { kind: 'addRow', cells, isTotal };
}

/** Says where the row goes, and no value of it. */
const aroundRow =
  /^(?:(?:여기|이|그|맨|표|아래|밑|끝|뒤|다음)(?:에|에다)? ?)+|(?:을|를|이라는|라는)$|^ ?(?:here|below|at the end|under (?:this|it)|after (?:this|it))?,? ?(?:with|for|saying)?(?: |$)/gi;

/** The digits of a large number may be grouped by commas as well. */
function valuesIn(text: string): string[] {
  const separator = /\t|\|/.test(text) ? /\s*[\t|]\s*/ : /, /.test(text) ? /,\s+/ : /,/;
  return text.split(separator).map(unquoted).filter(Boolean);
}

const down =
  /(내려|내리|인하|낮춰|낮추|줄여|줄이|깎아|감소|할인|빼)|^(reduce|lower|decrease|cut|drop|subtract)\b/i;

const multiples: readonly [RegExp, number][] = [
  [/^(.* )?(두|2) ?배로/, 2],
  [/^(.* )?(절반|반)으로/, 0.5],
  [/^double\b/i, 2],
  [/^halve\b/i, 0.5],
];

function readCalculation(text: string): FileRevision | undefined {
  const [, multiple] = multiples.find(([pattern]) => pattern.test(text)) ?? [];
  if (multiple !== undefined) return { kind: 'calculate', factor: multiple, summand: 0 };
  const [, amount = '', unit] =
    /(?:^|[\s을를])(\d[\d,.]*) ?(%|퍼센트|프로)?(?:원|달러|개)?(?:만큼|씩)?(?:을|를)? ?(?:올려|올리|인상|높여|높이|늘려|늘리|더해|내려|내리|인하|낮춰|낮추|줄여|줄이|깎아|감소|할인|빼)\S*( ?(?:줘|주세요|주십시오|줄래요?))?$/.exec(
      text,
    ) ??
    /^add [£$€₩]?(\d[\d,.]*) to (?:each|all|every|it|this|these|them)\b/i.exec(text) ??
    /^(?:increase|raise|reduce|lower|decrease|cut|drop)\b.* by [£$€₩]?(\d[\d,.]*) ?(%|per ?cent)?$/i.exec(
      text,
    ) ??
    [];
  const number = Number(amount.replaceAll(',', ''));
  if (!amount || Number.isNaN(number)) return undefined;
  const signed = down.test(text) ? -number : number;
  return unit
    ? { kind: 'calculate', factor: 1 + signed / 100, summand: 0 }
    : { kind: 'calculate', factor: 1, summand: signed };
}

/** What is done to all that is selected, in a new wording or without any. */
function readWhole(text: string): FileRevision | undefined {
  const isEmptied =
    /^((이|그|저|선택한) ?)?((칸|셀|값|내용|부분|행|줄)들?(을|를)? ?)?비(워|우)/.test(text) ||
    /^(clear|empty|blank)( out)?( (it|this|these|the)( \w+)?)?$/i.test(text);
  const isSlide =
    /^((이|그|저|선택한) ?)?슬라이드(를|는)? ?(삭제|지워|지우|없애|빼)/.test(text) ||
    /^(delete|remove|drop) (this|the) slide$/i.test(text);
  if (isEmptied || isSlide) return { kind: 'delete' };
  const [, value] =
    /^(['"‘“].+?['"’”])(?:이라고|라고|으로|로) (?:모두 |다 )?(?:바꿔|바꾸|고쳐|수정|변경|해|써|채워)/.exec(
      text,
    ) ??
    /^make (?:it|this|that|them|these) (['"“].+['"”])$/i.exec(text) ??
    [];
  return value ? { kind: 'replace', to: unquoted(value) } : undefined;
}

const NUMBER = String.raw`[^\s\d\p{L}]?\d\S*?`;
const ENTRY = `['"‘“].+['"’”]|${NUMBER}`;

/** What is written into cells. Only numbers and quoted texts can be told from other orders without an object. */
const values: readonly RegExp[] = [
  /^(?:(?:이|그|선택한) ?)?(?:값|숫자|금액|가격|수량|날짜|이름|단어)들?(?:을|를|은|는) (.+?)(?:이라고|라고|으로|로) (?:모두 |다 )?(?:바꿔|바꾸|고쳐|수정|변경|해|써)/,
  new RegExp(
    `^(?:(?:이거|이걸|이것을?|모두|전부|다) )*(${NUMBER})(?:으로|로) (?:모두 |다 )?(?:바꿔|바꾸|고쳐|수정|변경|해|써|채워|만들|올려|내려|낮춰|맞춰)`,
    'u',
  ),
  new RegExp(`^(?:여기(?:에|에다)? ?)?(${ENTRY})(?:이라고|라고|을|를)? ?(?:써|쓰|적어|입력|넣어|채워)`, 'u'),
  /^(?:set|change|correct) (?:the|this|these) (?:values?|numbers?|figures?|amounts?|cells?) to (.+)$/i,
  /^set (?:it|this|that|them|these|all|everything) to (.+)$/i,
  new RegExp(`^(?:change|set)(?: all| everything)? to (${ENTRY})$`, 'iu'),
  new RegExp(`^make (?:it|this|that|them|these) (${NUMBER})$`, 'iu'),
  new RegExp(`^(?:enter|type|write|put) (${ENTRY})(?: (?:here|in|there|into).*)?$`, 'iu'),
  // The new value alone. "3월은" asks about March.
  new RegExp(`^(${ENTRY})(?:으로|로)?(?<!\\p{L}[은는])$`, 'u'),
];

function readValue(text: string): FileRevision | undefined {
  const [value] = values.flatMap((pattern) => pattern.exec(text)?.[1] ?? []);
  return value ? { kind: 'replace', to: value === 'zero' ? '0' : unquoted(value) } : undefined;
}

const unquoted = (text: string) =>
  text
    .trim()
    .replace(/^['"‘“]|['"’”]$/g, '')
    .trim();
