import { questionWords } from '../language/question-words.ts';

export interface AskedOverview {
  kind: 'summary' | 'comparison';
  /** What it should be about; '' for whole documents. */
  about: string;
}

const comparing =
  /비교\S*|(차이|다른)( ?점)?\S*|\b(compar(e|ing|ison)( of| between)?|contrast|differences?( between)?|differs?)\b/gi;
const summing =
  /요약\S*|간추\S*|정리\S*|핵심\S*|줄거리\S*|보여\S*|읽어\S*|(무슨|어떤|무엇에 ?(관한|대한)) ?(내용|문서|글|자료|얘기|이야기)\S*|\b(show( me)?|summar(y|i[sz]e)( of)?|sum up|overview( of)?|gist( of)?|(main|key) (points?|facts?)( of| in)?|what('s| is) (this|that|it)( \w+)? about)\b/gi;

/** How people point at documents instead of saying what about them. */
const pointing =
  /(?<!\p{L})(이|그|저|두|세|첨부한?|올린|태그한) ?(두 |세 )?(개의? |가지 )?(\p{Script=Hangul}+)|\b((this|that|these|those|both|the (two|three|attached|tagged)) ?(two |three )?(\w+)?|(the )?(documents?|files?|texts?|papers?))\b/giu;
const filler =
  /(?<!\p{L})(줘|주세요|줄래요?|해|좀|한|문서\S*|파일\S*|내용\S*|전체\S*|짧게|간단히|세? ?줄로|점\S*|해서|알려)(?!\p{L})|\b(please|can|could|you|give|me|an?|the|of|in|how|do|what|are|briefly|short|for|tell)\b/giu;

/** "When is the stock summed up?" wants to know when. */
export const asksFact =
  /언제|얼마|누가|누구|어디|몇|왜|\b(when|who|whose|where|why|how (much|many|long|often)|which)\b/i;

/** Tells whether a question asks what documents say as a whole, or how they differ; one without words does the former. */
export function askedOverview(question: string): AskedOverview | undefined {
  for (const [kind, pattern] of [
    ['comparison', comparing],
    ['summary', summing],
  ] as const) {
    const rest = question.replace(pattern, ' ');
    if (rest === question || (kind === 'summary' && asksFact.test(rest))) continue;
    const about = rest
      .replace(pointing, ' ')
      .replace(filler, ' ')
      .replace(/[\s\p{P}]+/gu, ' ')
      .trim();
    return { kind, about };
  }
  return questionWords(question).length === 0 ? { kind: 'summary', about: '' } : undefined;
}
