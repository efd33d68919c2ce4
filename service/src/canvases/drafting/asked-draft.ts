import { orderedStatement } from './dictated.ts';
import { draftTitle } from './draft-title.ts';
import { type Letter, readLetter } from './letter.ts';

/** Requests for a text to work on in a canvas, rather than for a file. */
const draftRequest =
  /(초안(을|도)?( ?잡아| ?작성해| ?써)?|작성해|써) ?(줘|주세요|줄래요?|주실래요)?[.!?\s]*$|(작성해|써) ?(줘|주세요)(?=[,.!] )|(?<=(안내문|공지문?|포스터|편지|메모|문자|메시지)[을를]? ?)만들어 ?(줘|주세요|줄래요?)?[.!?\s]*$|^((can|could) you |please )*((write|draft|compose)( me| up)?|make( me)?(?= an? (notice|sign|poster|letter|memo)))\b/i;
const namesFile =
  /엑셀|스프레드시트|워드|pdf|csv|파일|(?<!\p{L})표[로를]|차트|그래프|\b(excel|spreadsheet|table|file|chart)\b/iu;

/** Where to write the text, which is no part of its subject. */
const inCanvas =
  / (as|in|on|into) (a|the) (new )?canvas\b|^(a|the) (new )?canvas (about|on|for|of|with) |캔버스(로|에) ?|(에 (대한|관한))? ?캔버스를?$/i;

/** Names of kinds of text, which say nothing about the subject. */
const textKinds =
  /(안내문|공지문?|보고서|이?메일|편지|제안서|요약문|설명문|문서|글)(으로|로|을|를|의)?(?!\p{L})|\b(an? |the )?(new )?(letter|e-?mail|notice|memo|report|summary|proposal|document|article|text|draft|page)s?\b/giu;

/** What a message says, between the words for whom it is and what kind it is, or at its end. */
const dictated = /(?<=(?:에게|께|한테) ).*(?=문자|메시지|카톡)| (?:that|saying|to say)\b.*$/;

export interface AskedDraft {
  title: string;
  /** The subject of the text. */
  about: string;
  /** The first sentence, if the request dictates it. */
  opening?: string;
  letter?: Letter;
}

/** Returns the draft that a question asks for, or undefined if it asks for none. */
export function askedDraft(question: string): AskedDraft | undefined {
  const text = question.trim();
  if (!draftRequest.test(text) || namesFile.test(text)) return undefined;
  const subject = text.replace(draftRequest, '').trim().replace(inCanvas, '').trim();
  const letter = readLetter(subject);
  return {
    title: draftTitle(letter?.isMessage ? subject.replace(dictated, '') : subject),
    about: subject.replace(textKinds, ' ').trim(),
    letter,
    opening: letter ? undefined : orderedStatement(subject),
  };
}
