import type { LanguageCode } from '#shared/i18n/language.ts';

const ko = {
  help: '이런 일을 할 수 있습니다: 이 폴더에 무엇이 있는지 알려 주기, 파일이나 페이지 만들기, 이름을 모두 바꾸기, 테스트 실행하기, 방금 한 일 되돌리기.',
  commandEnded: (command: string) => `\`${command}\` 명령이 끝났습니다.`,
  refused: '알겠습니다. 하지 않겠습니다.',
  failed: (reason: string) => `하지 못했습니다: ${reason}`,
  folderIsEmpty: '폴더가 비어 있습니다.',
  folderHolds: (names: string) => `이 폴더에는 다음이 있습니다.\n\n${names}`,
  about: (text: string) => `README에는 이렇게 적혀 있습니다.\n\n> ${text}`,
  greeting: (name: string) => `${name} 님, 안녕하세요!`,
  fileMade: (path: string) => `\`${path}\` 파일을 만들었습니다.`,
  fileExists: (path: string) => `\`${path}\` 파일이 이미 있어 그대로 두었습니다.`,
  nameNotFound: (name: string) => `"${name}"은(는) 이 폴더 어디에도 없습니다.`,
  replaceIn: (path: string) => `${path} 바꾸기`,
  replaced: (from: string, to: string, files: number) =>
    `파일 ${files}개에서 "${from}"을(를) "${to}"(으)로 바꿨습니다.`,
  noTests: '실행할 테스트를 찾지 못했습니다.',
  testsPassed: (command: string) => `\`${command}\`: 모든 테스트가 통과했습니다.`,
  testsFailed: (command: string, lines: string) => `\`${command}\`: 실패한 테스트가 있습니다.\n\n${lines}`,
  nothingToUndo: '되돌릴 것이 없습니다.',
  undone: (paths: string) => `되돌렸습니다: ${paths}`,
  notUndone: (paths: string) =>
    `새 이름이 전부터 있던 파일은 무엇을 되돌려야 할지 알 수 없어 그대로 두었습니다: ${paths}`,
};

const en: typeof ko = {
  help: 'I can tell what is in this folder, make a file or a page, replace a name everywhere, run the tests, and undo what I did last.',
  commandEnded: (command) => `\`${command}\` has ended.`,
  refused: 'All right, I will leave it.',
  failed: (reason) => `That did not work: ${reason}`,
  folderIsEmpty: 'The folder is empty.',
  folderHolds: (names) => `This is in the folder:\n\n${names}`,
  about: (text) => `Its README says:\n\n> ${text}`,
  greeting: (name) => `Hello, ${name}!`,
  fileMade: (path) => `I made \`${path}\`.`,
  fileExists: (path) => `\`${path}\` is there already, so I left it as it is.`,
  nameNotFound: (name) => `"${name}" is nowhere in this folder.`,
  replaceIn: (path) => `Replace it in ${path}`,
  replaced: (from, to, files) =>
    `I replaced "${from}" by "${to}" in ${files} ${files === 1 ? 'file' : 'files'}.`,
  noTests: 'I found no tests to run.',
  testsPassed: (command) => `\`${command}\`: all tests passed.`,
  testsFailed: (command, lines) => `\`${command}\`: some tests failed.\n\n${lines}`,
  nothingToUndo: 'There is nothing to undo.',
  undone: (paths) => `I took it back: ${paths}`,
  notUndone: (paths) =>
    `These had the new name before, so I cannot tell what to take back and left them as they are: ${paths}`,
};

export type CoderTexts = typeof ko;

export const coderTexts: Record<LanguageCode, CoderTexts> = { ko, en };
