import type { LanguageCode } from '#shared/i18n/language.ts';

const ko = {
  openTorvan: 'Torvan 열기',
  returnToTorvan: 'Torvan이 열리지 않으면 아래 버튼을 누르세요.',
  linkInvalid: '사용할 수 없는 링크입니다',
  linkInvalidHelp: '링크가 만료되었거나 이미 사용되었습니다. Torvan에서 새 메일을 요청해 주세요.',
  addressVerified: '이메일 주소가 확인되었습니다',
  newPassword: '새 비밀번호',
  newPasswordHelp: '8자 이상 입력해 주세요.',
  savePassword: '비밀번호 저장',
  passwordSaved: '비밀번호가 변경되었습니다',
  temporaryPassword: '임시 비밀번호 발급',
  temporaryPasswordHelp:
    '계정을 누르면 임시 비밀번호를 발급합니다. 기존 비밀번호는 더 이상 사용할 수 없습니다.',
  chooseAccount: 'Google 계정 선택',
  chooseAccountHelp: '이 페이지는 로컬 서비스에서 Google 로그인을 대신합니다.',
  otherAccount: '다른 이메일 주소',
  continue: '계속',
  cancel: '취소',
  signedIn: '로그인되었습니다',
  developerCode: '개발자 코드',
  developerCodeHelp: '로컬 서비스를 시작한 터미널에 표시됩니다.',
};

const en: typeof ko = {
  openTorvan: 'Open Torvan',
  returnToTorvan: 'If Torvan does not open by itself, use the button below.',
  linkInvalid: 'This link cannot be used',
  linkInvalidHelp: 'It has expired or was used before. Ask for a new mail in Torvan.',
  addressVerified: 'Your e-mail address is confirmed',
  newPassword: 'New password',
  newPasswordHelp: 'At least 8 characters.',
  savePassword: 'Save password',
  passwordSaved: 'Your password has been changed',
  temporaryPassword: 'Issue a temporary password',
  temporaryPasswordHelp: 'Press an account to give it one. Its password until now no longer works.',
  chooseAccount: 'Choose a Google account',
  chooseAccountHelp: 'This page stands in for Google sign-in on the local service.',
  otherAccount: 'Another e-mail address',
  continue: 'Continue',
  cancel: 'Cancel',
  signedIn: 'You are signed in',
  developerCode: 'Developer code',
  developerCodeHelp: 'It is shown in the terminal in which the local service was started.',
};

export const pageTexts: Record<LanguageCode, typeof ko> = { ko, en };
