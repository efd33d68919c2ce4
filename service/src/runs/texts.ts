import type { LanguageCode } from '#shared/i18n/language.ts';

const ko = {
  vague: '무엇을 찾아 드릴까요? 궁금한 문서를 고르거나 질문을 조금 더 자세히 적어 주세요.',
  severalDocuments: '여러 문서가 있습니다. 어느 문서를 말씀하시나요?',
  fileMade: (link: string) => `파일을 만들었습니다: ${link}`,
  draftWritten: (title: string) => `캔버스에 초안을 썼습니다: ${title}`,
  draft: '초안',
  fileFailed: '이 내용으로는 파일을 만들지 못했습니다.',
  reminder: (what: string) => `알려 드립니다: ${what}`,
  needsClient:
    '예약 작업은 브라우저나 다른 앱을 쓰지 못하고, 문서에 있는 내용만 답할 수 있습니다. 이 일은 필요할 때 대화에서 바로 요청해 주세요.',
};

const en: typeof ko = {
  vague: 'What can I find for you? Choose a document, or say a little more about what you want to know.',
  severalDocuments: 'There are several. Which document do you mean?',
  fileMade: (link) => `Here is the file: ${link}`,
  draftWritten: (title) => `The draft is in the canvas: ${title}`,
  draft: 'Draft',
  fileFailed: 'No file could be made of this.',
  reminder: (what) => `You wanted to be reminded: ${what}`,
  needsClient:
    'Scheduled tasks can’t use the browser or other applications. They can only answer from your documents. Please ask me for this in a conversation when you want it done.',
};

export type RunTexts = typeof ko;

export const runTexts: Record<LanguageCode, RunTexts> = { ko, en };
