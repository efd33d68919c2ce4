import { questionWords } from '../answers/language/question-words.ts';
import type { StoredArtifact } from './artifact-store.ts';
import type { FileFormat } from './making/formats.ts';

/** How people name the kind of file that they want; the first that fits counts. */
const forms: readonly [FileFormat, RegExp][] = [
  [
    'xlsx',
    /(엑셀|스프레드시트)( ?(파일|시트|문서|표))?(으로|로|을|를)?|\b(excel|xlsx|spreadsheet|workbook)( (file|sheet))?\b/i,
  ],
  ['csv', /csv( ?파일| file)?(으로|로|을|를)?/i],
  ['png', /(막대 ?)?(차트|그래프)(로|을|를)?|\b(bar )?(chart|graph)\b/i],
  ['html', /(웹 ?페이지|html)( ?파일| file)?(으로|로|을|를)?|\bweb ?page\b/i],
  ['md', /(마크다운|markdown)( ?파일| file)?(으로|로|을|를)?/i],
  ['txt', /텍스트( 파일)?(으로|로|을|를)|\btext file\b/i],
  ['pdf', /(?<!\.)pdf( ?파일| file)?(으로|로|을|를)?/i],
  [
    'docx',
    /(워드|docx)( ?(파일|문서))?(으로|로|을|를)?|(?<!\p{L})문서( 파일)?(로|를)|\bword (document|file)\b/iu,
  ],
  [
    'pptx',
    /(파워포인트|ppt|발표 ?자료|슬라이드)( ?파일)?(으로|로|을|를)|\b(powerpoint|pptx?|slides|slide deck)\b|\b(as|into) a presentation\b|^\s*(me )?an? presentation\b/i,
  ],
  ['csv', /(?<!\p{L})표(로|를)|\btable\b/iu],
  ['docx', /\b(document|report)\b/i],
];

/** What is done to have a file: in Korean at the end, in English first. */
const making =
  /((만들|작성|정리|뽑|추출|내보내|변환|저장|그려|생성|바꿔|바꾸)\p{Script=Hangul}*|(?<=로 )보여)( ?(줘|주세요|줄래|주실래요))?[요.!?\s]*$|^((can|could) you |please )*(make|write|create|generate|export|put|turn|convert|draw|plot|prepare|produce|compile|save|give me|build)\b|\band put (it|them)\b/iu;

/** How people have something put into the file that they got last. */
const adding =
  /(추가|포함|넣어)\p{Script=Hangul}*( ?(줘|주세요|줄래))?[요.!?\s]*$|^(please )?(also )?(add|include)\b/iu;

export interface AskedFile {
  format: FileFormat;
  /** What should be in it: the question without what it says of the file. Empty where it says nothing else. */
  about: string;
  /** By default that of the document it comes from. */
  title?: string;
  /** A text to go on with, rather than what the documents say word for word. */
  isDraft?: boolean;
  /** The file whose content comes first. */
  earlier?: StoredArtifact;
}

/** Tells whether a question wants a file, and which; `latest` is the last that the conversation had. */
export function askedFile(question: string, latest?: StoredArtifact): AskedFile | undefined {
  const text = question.trim();
  if (latest && adding.test(text)) {
    return { format: latest.format, about: text.replace(adding, ' ').trim(), earlier: latest };
  }
  if (!making.test(text)) return undefined;
  const rest = text.replace(making, ' ');
  const format =
    forms.find(([, words]) => words.test(rest))?.[0] ?? (/표를\s*$/.test(rest) ? 'csv' : undefined);
  if (!format) return undefined;
  const said = forms
    .reduce((left, [, words]) => left.replace(words, ' '), rest)
    .replace(/(정리|만들)\S*|[그이]걸/g, ' ');
  if (questionWords(said).length > 0) return { format, about: said.trim() };
  return { format, about: '', earlier: latest };
}
