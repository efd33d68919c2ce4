import { dictatedStatement } from '../drafting/dictated.ts';

/** The changes that people can ask for at a selected place in a canvas. */
export type Revision =
  /** Without `from`, the whole place is replaced. */
  | { kind: 'replace'; from?: string; to: string }
  | { kind: 'delete' }
  /** Keeps this number of sentences, or about half of them without a number. */
  | { kind: 'shorten'; sentences?: number }
  | { kind: 'list'; style: 'bullets' | 'numbers' | 'tasks' }
  | { kind: 'table' }
  /** Without a text, the place itself becomes a heading. */
  | { kind: 'heading'; text?: string }
  /** Adds what the documents say about a subject. */
  | { kind: 'add'; about: string }
  /** Adds a statement that the user has dictated. */
  | { kind: 'write'; text: string };

/** Requests for information, which change nothing. */
const informationRequest =
  /(알려|설명|보여|찾아|말해|가르쳐|답해)\S* ?(줘|주세요|주실래요|줄래요?)?[.!?~\s]*$/;
/** Orders in the form of a question. */
const orderAsQuestion = /줄래|줄 수|주실|될까|^(can|could|would|will) you\b/i;
/** "What if I delete it" and "don't delete it" name a change that nobody asks for. */
const notWanted = new RegExp(
  [
    String.raw`지 ?(?:마|마라|마요|마세요|마십시오|말아|말아라|말아요|말아 ?(?:줘|주세요)|말자|말 ?것)[.!~\s]*$`,
    '(?:지우|비우|채우|바꾸|고치|없애|빼|넣으|쓰|적으|만들|올리|내리|높이|낮추|줄이|늘리|깎으|더하|(?:추가|삭제|수정|변경|교체|입력|인상|인하|요약)하)면(?! 좋겠)',
    String.raw`^(?:please )?(?:don['’]?t|do not|never)\b(?! forget)`,
  ].join('|'),
  'iu',
);
const koreanOrder = /(줘|주세요|주십시오|줄래요?|주실래요|해라|하자|바꿔|고쳐|지워|빼|줄여)[.!~\s]*$/;
const englishOrder =
  /^(add|append|bold|capitali[sz]e|change|condense|convert|correct|cut|delete|drop|edit|erase|expand|extend|fix|format|give|improve|insert|make|merge|move|polish|put|remove|rename|reorder|rephrase|replace|revise|reword|rewrite|shorten|simplify|sort|split|summari[sz]e|swap|translate|trim|turn|use|write)\b/i;

/** Words for the selection itself, such as "this paragraph", rather than for words in it. */
const place = {
  ko: /^(이|그|저|여기|선택한|표시한|고른)? ?(부분|문단|단락|문장|글|내용|항목|칸|셀|줄|행|표|목록|거|것|걸|건)?(을|를|은|는|이|의)?$/,
  en: /^(all of )?(this|that|it|these|them|the selection|the selected \w+|((the|this|that|these) )((whole|entire|selected|marked) )?(part|paragraphs?|sentences?|text|words?|lines?|items?|cells?|rows?|table|list|passage|section))$/i,
};

const quotes = /^['"‘’“”「『]|['"‘’“”」』]$/g;
const unquoted = (text = '') =>
  text
    .trim()
    .replace(/^(모두|전부|다) | (everywhere|throughout|please)$/gi, '')
    .replace(quotes, '')
    .trim();

const numbers: Record<string, number> = { 한: 1, 두: 2, 세: 3, 네: 4, one: 1, two: 2, three: 3, four: 4 };

function isQuestion(request: string): boolean {
  const isAsked = /\?\s*$/.test(request) && !orderAsQuestion.test(request);
  return isAsked || informationRequest.test(request);
}

export function asksForChange(request: string): boolean {
  return !isQuestion(request) && !notWanted.test(withoutQuotes(request).trim());
}

const withoutQuotes = (text: string) => text.replace(/['"‘“「『].*?['"’”」』]/g, '');

/** Reads a request for a change. Returns `unknown` if it is not understood, and undefined if it is a question. */
export function readRevision(request: string): Revision | 'unknown' | undefined {
  const text = request
    .trim()
    .replace(/^((can|could|would) you |please )+/i, '')
    .replace(/[\s.!?~]+$/, '');
  if (isQuestion(request)) return undefined;
  const dictated = dictatedStatement(text);
  if (dictated) return { kind: 'write', text: dictated };
  if (!asksForChange(request)) return undefined;
  const isKorean = /\p{Script=Hangul}/u.test(withoutQuotes(text));
  const revision = isKorean ? readKorean(text) : readEnglish(text);
  if (revision) return revision;
  return (isKorean ? koreanOrder : englishOrder).test(text) ? 'unknown' : undefined;
}

function readKorean(text: string): Revision | undefined {
  const order = / ?(줘|주세요|주십시오|줄래요?|주실래요)$/;
  const said = text.replace(order, '');

  const heading =
    /제목(?:으로|은) (['"‘“「『].+?['"’”」』]|\S+)(?:을|를)? ?(?:추가|달아|붙여|넣어)/.exec(said) ??
    /^(?:.*?(?:위에|앞에) )?(.+?)(?:이?라는|이?란) (?:소|중간 ?)?제목(?:을|으로)? ?(?:추가|달아|붙여|넣어|만들)/.exec(
      said,
    ) ??
    /제목(?:을|은) (.+?)(?:으로|로) (?:추가|달아|붙여|넣어|바꿔|해|고쳐|정해)/.exec(said);
  if (heading) return { kind: 'heading', text: unquoted(heading[1]) };
  if (/제목으로 (바꿔|만들|해)/.test(said)) return { kind: 'heading' };

  if (/(체크 ?리스트|할 ?일 ?목록)/.test(said)) return { kind: 'list', style: 'tasks' };
  if (/(번호|순서)\S* ?(목록|리스트|매겨|붙여)/.test(said)) return { kind: 'list', style: 'numbers' };
  if (/(목록|리스트|글머리|불릿)\S*( 기호)?(으로|로|를|을|표)/.test(said))
    return { kind: 'list', style: 'bullets' };
  if (/(?<!\p{L})표(로|를) ?(바꿔|만들|정리|해|작성)/u.test(said)) return { kind: 'table' };

  if (/(줄여|짧게|간단히|간단하게|간결|요약|축약)/.test(said)) {
    const [, count = ''] = /(한|두|세|네|\d+) ?문장/.exec(said) ?? [];
    return { kind: 'shorten', sentences: numbers[count] ?? (Number(count) || undefined) };
  }

  const instead = /^(.+?) 대신(?:에)? (.+?)(?:이라고|라고|으로|로|을|를)? ?(?:써|쓰|넣|해|바꿔)/.exec(said);
  if (instead) return replacement(instead[1], instead[2], place.ko);
  const replaced =
    /^(.+?)(?:을|를|은|는) (.+?)(?:이라고|라고|으로|로) (?:다 |모두 |전부 )?(?:바꿔|바꾸|고쳐|고치|변경|수정|대체|교체|써)/.exec(
      said,
    );
  if (replaced) return replacement(replaced[1], replaced[2], place.ko);

  const deleted = /^(.*?)(?:을|를|은|는)? ?(?:다 |모두 |전부 )?(?:삭제|지워|지우|없애|빼)\S*$/.exec(said);
  if (deleted) return deletion(deleted[1], place.ko);

  const [, added = ''] = /^(.+?) ?(?:추가|덧붙|보태|넣어|더해)\S*$/.exec(said) ?? [];
  const words = added.split(' ').filter((word) => !locationWords.test(word));
  return addition(words.join(' ').replace(/([을를도]|까지)$/, ''));
}

/** Words that say where to add something or where to find it, and are no part of the subject. */
const locationWords =
  /^((여기|아래|뒤|끝|이 부분|문서|자료)(에|에서|에는|의)?|있는|나오는|나온|찾아서?|(내용|설명|정보)(을|를|도)?|대해서?|대한|관해서?|관한)$/;

function readEnglish(text: string): Revision | undefined {
  const heading =
    /^(?:add|insert|put|give|write)\b.*?\b(?:heading|title|headline)\b[,:]?(?: (?:called|saying|named|titled|that says))? (.+?)(?: (?:above|before|over|on top)\b.*)?$/i.exec(
      text,
    ) ??
    /^(?:add|insert|put) (['"“].+?['"”]) as (?:a|the) (?:heading|title|headline)/i.exec(text) ??
    /^(?:change|rename) the (?:heading|title|headline) to (.+)$/i.exec(text);
  if (heading) return { kind: 'heading', text: unquoted(heading[1]) };
  if (/^(make|turn|convert)\b.*\b(a|into a) (heading|title|headline)$/i.test(text))
    return { kind: 'heading' };

  if (/^number (this|these|them|the)\b/i.test(text)) return { kind: 'list', style: 'numbers' };
  if (
    /^(make|turn|convert|change|put|format|write|rewrite)\b.*\b(list|bullets|bullet points|checklist|table)\b/i.test(
      text,
    )
  ) {
    if (/\btable\b/i.test(text.replace(/^\w+ (this|the) table/i, ''))) return { kind: 'table' };
    if (/\b(check ?list|to-?do|task)/i.test(text)) return { kind: 'list', style: 'tasks' };
    return { kind: 'list', style: /\bnumber/i.test(text) ? 'numbers' : 'bullets' };
  }

  if (
    /\b(shorten|shorter|briefer|brief|concise|condense|trim|summari[sz]e|cut (it|this|that) down)\b/i.test(
      text,
    )
  ) {
    const [, count = ''] = /\b(one|two|three|four|\d+) sentences?\b/i.exec(text) ?? [];
    const isFirst = /\bthe first sentence\b/i.test(text);
    return {
      kind: 'shorten',
      sentences: isFirst ? 1 : (numbers[count.toLowerCase()] ?? (Number(count) || undefined)),
    };
  }

  const replaced =
    /^replace (.+?) (?:with|by) (.+)$/i.exec(text) ??
    /^(?:change|correct|rename|turn|swap) (.+?) (?:to|into|for) (.+)$/i.exec(text);
  if (replaced) return replacement(replaced[1], replaced[2], place.en);
  const instead =
    /^(?:write|use|say|put) (?<to>.+?) instead of (?<from>.+)$/i.exec(text) ??
    /^instead of (?<from>.+?),? (?:write|use|say|put) (?<to>.+)$/i.exec(text);
  if (instead) return replacement(instead.groups?.from, instead.groups?.to, place.en);

  const deleted =
    /^(?:delete|remove|drop|erase|take out|cut out|cut|strike(?: out)?)\b ?(?:the (?:word|phrase|words) )?(.*)$/i.exec(
      text,
    );
  if (deleted) return deletion(deleted[1], place.en);

  const [, added] = /^(?:add|include|insert|append|mention) (.+)$/i.exec(text) ?? [];
  return addition(
    added
      ?.replace(
        /^((here|also|something|more|information|details|what .{2,40}? (says?|tells?)) )*(about |on |regarding )?/i,
        '',
      )
      .replace(/ (here|there|below|above|at the end|after (this|that|it))$/i, ''),
  );
}

function replacement(
  from: string | undefined,
  to: string | undefined,
  pointing: RegExp,
): Revision | undefined {
  const [before, after] = [unquoted(from), unquoted(to)];
  if (!after) return undefined;
  if (!pointing.test(before)) return { kind: 'replace', from: before, to: after };
  return wayOfSpeaking.test((to ?? '').trim()) ? undefined : { kind: 'replace', to: after };
}

function deletion(what: string | undefined, pointing: RegExp): Revision {
  const wording = unquoted(what);
  return !wording || pointing.test(wording) ? { kind: 'delete' } : { kind: 'replace', from: wording, to: '' };
}

/** What a text can be turned into only by writing it anew. */
const wayOfSpeaking =
  /^(영어|영문|한국어|한글|국문|일본어|중국어|독일어|프랑스어|스페인어|존댓말|높임말|경어|반말|구어체|문어체)$|(말투|어투|문체|표현)$|^(english|korean|japanese|chinese|german|french|spanish)$|\b(tone|style|wording|language)$/i;

/** Quoted text, and things such as rows or pictures, can't be looked up in documents. */
const notLookedUp =
  /^['"‘“「『]|(?<!\p{L})(행|열|칸|셀|줄|링크|그림|사진|이미지|각주|서명|예시|예|문장|문단|표|목록|항목)$|\b(rows?|columns?|cells?|lines?|links?|images?|pictures?|photos?|footnotes?|signatures?|examples?|sentences?|paragraphs?|tables?|lists?|items?)\b/iu;

function addition(what: string | undefined): Revision | undefined {
  const about = what?.replace(/에$/, '').trim();
  return about && !notLookedUp.test(about) ? { kind: 'add', about } : undefined;
}
