import type { LanguageCode } from '#shared/i18n/language.ts';

const ko = {
  connect: (provider: string) => `${provider} 연결`,
  connectHelp: (provider: string) =>
    `Torvan이 회원님의 ${provider} 자료를 읽도록 허용하시겠습니까? 이 페이지는 로컬 서비스에서 ${provider} 로그인을 대신합니다.`,
  allow: '허용',
  connected: (provider: string) => `${provider}에 연결되었습니다`,
  connectedHelp: '이 창을 닫고 Torvan으로 돌아가세요.',
  expired: '연결 요청이 만료되었습니다',
  expiredHelp: 'Torvan의 설정에서 다시 연결해 주세요.',
  workspaceOf: (name: string) => `${name}의 워크스페이스`,
};

const en: typeof ko = {
  connect: (provider) => `Connect ${provider}`,
  connectHelp: (provider) =>
    `Do you allow Torvan to read your ${provider} content? This page stands in for ${provider}'s sign-in on the local service.`,
  allow: 'Allow',
  connected: (provider) => `${provider} is connected`,
  connectedHelp: 'Close this window and go back to Torvan.',
  expired: 'This request has expired',
  expiredHelp: "Connect again in Torvan's settings.",
  workspaceOf: (name) => `${name}'s workspace`,
};

export const integrationTexts: Record<LanguageCode, typeof ko> = { ko, en };
