import type { LanguageCode } from '#shared/i18n/language.ts';

const ko = {
  noAccount: '확인된 Torvan 계정이 없는 주소입니다',
  hasTeam: '이미 팀에 속한 계정입니다',
};

const en: typeof ko = {
  noAccount: 'no confirmed Torvan account has this address',
  hasTeam: 'is in a team already',
};

export const refusalTexts: Record<LanguageCode, typeof ko> = { ko, en };
