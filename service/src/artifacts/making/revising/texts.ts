/*
 * Holds what the user is told after a request to change a file, in each language. The keys are the
 * hindrances of a revision together with the outcomes that are none, so a caller can use a
 * returned hindrance directly as the key. A new hindrance or language does not compile until its
 * texts are here.
 */
import type { LanguageCode } from '#shared/i18n/language.ts';
import type { RevisionHindrance } from './revise-content.ts';

interface FileRevisionTexts extends Record<RevisionHindrance, string> {
  /**
   * `isPart` tells whether a part was selected; only then may the text promise that the rest is
   * untouched.
   */
  done(link: string, isPart: boolean): string;
  /**
   * Quotes requests as examples, so these must stay ones that are understood, in each language.
   */
  notUnderstood: string;
  nothingFound: string;
  failed: string;
}

/**
 * Each refusal also says that nothing was changed or added, and where selecting differently helps,
 * it says so. Keep both in step with the English texts.
 */
const ko: FileRevisionTexts = {
  done: (link, isPart) =>
    isPart ? `선택한 부분만 바꾸고 나머지는 그대로 두었습니다: ${link}` : `파일을 바꿨습니다: ${link}`,
  notUnderstood:
    '이 요청은 이해하지 못해 파일을 바꾸지 않았습니다. 이렇게 말씀해 주세요: "금요일을 월요일로 바꿔 줘", "9,000으로 바꿔 줘", "10% 올려 줘", "두 문장으로 줄여 줘", "행을 추가해 줘: 나사, 300", "이 행을 지워 줘", "합계 행을 추가해 줘".',
  nothingFound: '파일은 그대로 두었습니다.',
  failed: '파일을 바꾸지 못했습니다. 이전 버전은 그대로 있습니다.',
  missing: '선택한 부분을 파일에서 찾지 못해 바꾸지 않았습니다.',
  ambiguous: '같은 글이 여러 곳에 있어 바꾸지 않았습니다. 앞뒤 글까지 넓게 선택해 주세요.',
  changed: '선택한 부분이 최신 버전에서는 달라져 바꾸지 않았습니다. 최신 버전에서 다시 선택해 주세요.',
  unselected:
    '파일 전체를 이렇게 바꿀 수는 없어 그대로 두었습니다. 파일에서 바꿀 부분을 고르고 "채팅에 첨부"를 누른 다음 다시 말씀해 주세요.',
  wordingMissing: '선택한 부분에 그 문구가 없어 바꾸지 않았습니다.',
  alreadyShort: '더 줄일 문장이 없어 그대로 두었습니다.',
  noNumbers: '선택한 부분에 숫자만 있는 곳이 없어 바꾸지 않았습니다.',
  tooManyCells: '표의 열보다 값이 많아 행을 추가하지 않았습니다.',
  noRows: '선택한 부분이 표가 아니어서 바꾸지 않았습니다.',
  noParagraphs: '표에서는 할 수 없는 일이라 바꾸지 않았습니다.',
};

const en: FileRevisionTexts = {
  done: (link, isPart) =>
    isPart ? `Only the selected part has changed: ${link}` : `The file has changed: ${link}`,
  notUnderstood:
    'I did not understand this, and changed nothing. What works: "Replace Friday with Monday", "Change it to 9,000", "Raise it by 10%", "Shorten it to two sentences", "Add a row: Screw, 300", "Delete this row", "Add a total row".',
  nothingFound: 'The file is as it was.',
  failed: 'The file could not be changed. The version before is still there.',
  missing: 'I could not find the selected part in the file, so nothing was changed.',
  ambiguous:
    'The same text stands in several places, so nothing was changed. Please select some of the text around it, too.',
  changed:
    'The selected part is different in the newest version, so nothing was changed. Please select it there.',
  unselected:
    'I can’t do this to the whole file, and changed nothing. Select the part in the file, press "Attach to chat", and say it again.',
  wordingMissing: 'The selected part does not say that, so nothing was changed.',
  alreadyShort: 'There is no sentence to leave out, so nothing was changed.',
  noNumbers: 'There is no number by itself in the selected part, so nothing was changed.',
  tooManyCells: 'These are more values than the table has columns, so no row was added.',
  noRows: 'The selected part is not in a table, so nothing was changed.',
  noParagraphs: 'This can’t be done in a table, so nothing was changed.',
};

/**
 * Typed by language code, so that a lookup needs no fallback.
 */
export const fileRevisionTexts: Record<LanguageCode, FileRevisionTexts> = { ko, en };
