import type { LanguageCode } from '#shared/i18n/language.ts';
import type { Limit } from './question/limits.ts';

/** Each says what is not possible, and what to do instead. */
const koLimits: Record<Limit, string> = {
  translate:
    '여기서는 번역을 하지 못합니다. 대신 다른 언어로 된 문서에 대해서도 한국어로 물어보시면, 해당하는 곳을 찾아 보여 드립니다.',
  reword:
    '여기서는 글을 새로 다듬지 못합니다. 캔버스에서 고칠 부분을 선택하고 "금요일을 월요일로 바꿔 줘"처럼 바꿀 말을 알려 주세요.',
  review:
    '여기서는 문서를 평가하지 못합니다. "해지하려면 언제까지 알려야 해?"처럼 확인할 조건을 물어보시면 해당하는 곳을 찾아 드립니다.',
  draw: '여기서는 그림을 그리지 못합니다. 문서의 수치는 "지역별 매출을 차트로 그려 줘"처럼 요청하시면 차트로 만들어 드립니다.',
  chat: '연결된 문서에서 답을 찾아 그 자리를 보여 드립니다. "계약 기간이 언제까지야?", "이 문서 요약해 줘", "판매가 평균이 얼마야?"처럼 물어보세요.',
};

const enLimits: typeof koLimits = {
  translate:
    'I can’t translate here. You can ask in English about documents in Korean, though, and I will show you the place that answers.',
  reword:
    'I can’t reword texts here. Select the part in a canvas and tell me the new wording, such as "Replace Friday with Monday".',
  review:
    'I can’t judge documents here. Ask for the terms that matter to you, such as "How much notice ends the lease?", and I will find them.',
  draw: 'I can’t draw pictures here. I can make a chart of figures in your documents: "Make a chart of the sales by region".',
  chat: 'I find answers in your connected documents and show you where they stand. Try "When does the lease end?", "Summarise this document" or "What is the average price?".',
};

const ko = {
  limits: koLimits,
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
  limits: enLimits,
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
