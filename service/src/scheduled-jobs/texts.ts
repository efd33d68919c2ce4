import type { LanguageCode } from '#shared/i18n/language.ts';

const ko = {
  scheduleInvalid: '실행 시각이 올바르지 않거나 이미 지났습니다.',
  limit: '예약 작업을 더 만들 수 없습니다.',
  notFound: '예약 작업을 찾을 수 없습니다.',
  startFailed: '실행을 시작하지 못했습니다. 잠시 후 다시 시도해 주세요.',
  failed: '답변을 완성하지 못했습니다.',
  canceled: '답변이 중단되었습니다.',
  added: (schedule: string) => `예약했습니다: ${schedule}. 결과는 이 대화에 이어집니다.`,
  overChosen: '지금 고른 문서 그룹이 아니라, 실행할 때 선택되어 있는 문서에서 답을 찾습니다.',
  needsTime: '몇 시에 할까요?',
  times: ['오전 9시', '오후 1시', '오후 6시'],
  notAdded: (reason: string) => `예약하지 않았습니다. ${reason}`,
};

const en: typeof ko = {
  scheduleInvalid: 'The time to run is not valid or has passed already.',
  limit: 'No more scheduled tasks can be added.',
  notFound: 'There is no such scheduled task.',
  startFailed: "The run couldn't be started. Try again in a moment.",
  failed: "The answer couldn't be finished.",
  canceled: 'The answer was stopped.',
  added: (schedule) => `Scheduled: ${schedule}. The results will follow in this conversation.`,
  overChosen: 'It looks into the documents that are chosen then, not the group that is chosen now.',
  needsTime: 'At what time?',
  times: ['9 am', '1 pm', '6 pm'],
  notAdded: (reason) => `I did not schedule this. ${reason}`,
};

export const scheduledJobTexts: Record<LanguageCode, typeof ko> = { ko, en };
