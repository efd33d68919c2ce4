import type { LanguageCode } from '#shared/i18n/language.ts';
import { asMarkdown } from '../answers/answer-text.ts';

/** Text of pages and windows is always marked as a quotation, so that it can't pass for the agent's own words. */
const quoted = (text: string) => `"${asMarkdown(text)}"`;
const LONGEST_QUOTE = 120;
/** For the user's own words: their beginning is enough to recognise them. */
export const shortened = (text: string) =>
  text.length > LONGEST_QUOTE ? `${text.slice(0, LONGEST_QUOTE).trimEnd()}…` : text;
const recalled = (text: string) => quoted(shortened(text));
const list = (items: readonly string[]) => items.map((item) => `- ${item}`).join('\n');

const ko = {
  opened: (title: string) => `${quoted(title)} 페이지를 열었습니다.`,
  wentBack: (title: string) => `이전 페이지로 돌아갔습니다: ${quoted(title)}`,
  pressed: (name: string) => `${quoted(name)} 항목을 눌렀습니다.`,
  pressedKey: (key: string) => `${key} 키를 눌렀습니다.`,
  filled: (field: string, text: string) => `${quoted(field)} 칸을 채웠습니다: ${quoted(text)}`,
  chosen: (field: string, option: string) => `${quoted(field)}에서 골랐습니다: ${quoted(option)}`,
  ticked: (name: string, isOn: boolean) =>
    isOn ? `${quoted(name)} 항목에 체크했습니다.` : `${quoted(name)} 항목의 체크를 풀었습니다.`,
  attached: (names: readonly string[]) => `파일을 첨부했습니다: ${names.map(quoted).join(', ')}`,
  scrolled: '화면을 스크롤했습니다.',
  searched: (words: string) => `${quoted(words)} 검색을 실행했습니다.`,

  pageSays: (texts: readonly string[]) => `이제 이렇게 보입니다: ${texts.map(quoted).join(' ')}`,
  dialogSaid: (message: string) => `페이지가 이렇게 알렸습니다: ${quoted(message)}`,
  dialogAsked: (message: string) =>
    `페이지가 ${quoted(message)} 하고 물어 취소로 답했습니다. 계속하려면 브라우저에서 직접 확인해 주세요.`,
  found: (words: string, count: number, excerpts: readonly string[]) =>
    [`${quoted(words)}: ${count}곳에 있습니다.`, ...excerpts.map((text) => `> ${asMarkdown(text)}`)].join(
      '\n\n',
    ),
  notFound: (words: string) => `이 페이지에는 ${quoted(words)}에 대한 내용이 없습니다.`,
  about: (title: string, headings: readonly string[], texts: readonly string[]) =>
    [
      `${quoted(title)} 페이지입니다.`,
      ...texts.map((text) => `> ${asMarkdown(text)}`),
      ...(headings.length > 0 ? [`다루는 내용:\n\n${list(headings.map((one) => asMarkdown(one)))}`] : []),
    ].join('\n\n'),
  aboutEmpty: (title: string) => `${quoted(title)}에는 읽을 글이 없습니다.`,
  answered: (title: string, texts: readonly string[]) =>
    [
      `${quoted(title)} 페이지에는 이렇게 나와 있습니다.`,
      ...texts.map((text) => `> ${asMarkdown(text)}`),
    ].join('\n\n'),

  shownTable: (title: string, table: string) => `${quoted(title)} 페이지의 표입니다.\n\n${table}`,

  openedApp: (app: string) => `${quoted(app)} 앱을 열었습니다.`,
  written: (field: string, text: string) => `${quoted(field)}에 썼습니다: ${recalled(text)}`,
  closedApp: (app: string) => `${quoted(app)} 앱을 닫았습니다.`,
  undone: '마지막 작업을 되돌렸습니다.',
  calculated: (sum: string, result: string) => `${asMarkdown(sum)} = **${asMarkdown(result)}**`,
  noResult: '계산기에서 결과를 읽지 못했습니다. 계산기 창을 확인해 주세요.',
  saved: (name: string) => `저장했습니다: ${quoted(name)}`,
  windowSays: (title: string, texts: readonly string[]) =>
    [`${quoted(title)} 창에는 이렇게 나와 있습니다.`, ...texts.map((text) => `> ${asMarkdown(text)}`)].join(
      '\n\n',
    ),

  finished: (done: readonly string[]) =>
    done.length === 1 ? (done[0] ?? '') : `이렇게 했습니다.\n\n${list(done)}`,
  isAsked: (question: string, replies: readonly string[]) =>
    `앱이 ${quoted(question)} 하고 묻습니다. 어느 것을 누를지 알려 주세요: ${replies.map(quoted).join(', ')}`,
  stopped: (done: readonly string[], step: string, reason: string) =>
    [
      ...(done.length > 0 ? [`여기까지 했습니다.\n\n${list(done)}`] : []),
      `${recalled(step)} 단계에서 멈췄습니다. ${reason}`,
    ].join('\n\n'),
  interrupted: (done: readonly string[], step: string) =>
    [
      '도중에 연결이 끊겨 끝까지 하지 못했습니다.',
      ...(done.length > 0 ? [`여기까지 했습니다.\n\n${list(done)}`] : []),
      ...(step
        ? [`${recalled(step)} 단계가 실행됐는지는 확실하지 않으니, 확인한 뒤 다시 요청해 주세요.`]
        : []),
    ].join('\n\n'),

  sending: '보내기',
  notUnderstood: '무엇을 해야 하는지 이해하지 못했습니다. 누를 버튼이나 채울 칸의 이름을 알려 주세요.',
  tooLong: '작업이 너무 길어져 멈췄습니다.',
  noSuchControl: (words: string) => `${quoted(words)}에 맞는 버튼이나 링크가 보이지 않습니다.`,
  noSuchField: (words: string) => `${quoted(words)}에 맞는 칸이 보이지 않습니다.`,
  unclear: (parts: readonly string[]) =>
    `이 말은 어느 칸에 넣을지 알 수 없습니다: ${parts.map(quoted).join(', ')}`,
  whichField: '어느 칸에 넣을지 알 수 없습니다. 칸의 이름을 알려 주세요.',
  severalControls: (name: string, count: number) =>
    `${quoted(name)} 항목이 ${count}개 있습니다. 어느 것인지 옆에 있는 말로 알려 주세요.`,
  isDisabled: (name: string) => `${quoted(name)} 항목은 지금 쓸 수 없는 상태입니다.`,
  noSuchOption: (option: string, options: readonly string[]) =>
    `선택 목록에 ${quoted(option)} 항목이 없습니다.${options.length > 0 ? ` 고를 수 있는 것: ${options.map(quoted).join(', ')}` : ''}`,
  notTaken: (field: string) => `${quoted(field)} 칸이 입력을 받지 않았습니다.`,
  notAccepted: (fields: readonly string[], message = '') =>
    `페이지가 받아들이지 않았습니다.${message && ` 이렇게 나옵니다: ${quoted(message)}`}${fields.length > 0 ? ` 확인이 필요한 칸: ${fields.map(quoted).join(', ')}` : ''}`,
  onlyByHand: (field: string) => `${quoted(field)} 칸은 제가 채울 수 없으니 직접 골라 주세요.`,
  noSuchFile: (words: string) => `프로젝트에 ${quoted(words)}에 맞는 파일이 없습니다.`,
  needsHttps:
    'Torvan은 https 주소에서만 파일을 가져와 첨부하는데, 이 서비스에는 그런 주소가 없습니다. 파일은 브라우저에서 직접 첨부해 주세요.',
  severalFiles: (names: readonly string[]) =>
    `맞는 파일이 여러 개입니다. 어느 것인지 알려 주세요: ${names.map(quoted).join(', ')}`,
  noSuchApp: (name: string) => `이 컴퓨터에서 ${quoted(name)} 앱을 찾지 못했습니다. 어떤 앱인지 알려 주세요.`,
  isForbidden: (name: string) =>
    `${quoted(name)} 앱은 제가 조작할 수 없는 앱입니다. 필요한 일은 직접 해 주세요. 웹 페이지라면 주소를 알려 주세요.`,
  staysOff: '컴퓨터 조작이 꺼져 있습니다. 설정의 "컴퓨터 조작"에서 켤 수 있습니다.',
  textField: '글 쓰는 곳',
  noTextField: '이 창에는 글을 쓸 곳이 없습니다.',
  partlyWritten: (field: string) => `${quoted(field)}에 글이 일부만 들어갔을 수 있으니 확인해 주세요.`,
  steppedIn: '직접 조작하고 계셔서 실행하지 않았습니다.',
  asksForName: '앱이 저장할 이름을 묻고 있습니다. 이름을 알려 주세요.',
  noSaveAs: '다른 이름으로 저장하는 메뉴를 찾지 못해 저장하지 않았습니다.',
  notSaved: '앱이 저장 창을 닫지 않았습니다. 이름이나 위치를 확인해 주세요.',
  noPage: '브라우저에 열린 페이지가 없습니다. 주소를 알려 주세요.',

  failures: {
    browser_unavailable: '브라우저가 열려 있지 않습니다.',
    tabs_full: '브라우저 탭이 가득 찼습니다. 하나를 닫고 다시 말씀해 주세요.',
    browser_busy: '브라우저가 아직 다른 작업을 하고 있습니다.',
    browser_timeout: '페이지가 제때 응답하지 않아 실행됐는지 확실하지 않습니다.',
    blocked_url: '이 주소는 제가 열 수 없습니다. 필요하면 브라우저에서 직접 열어 주세요.',
    navigation_failed: '페이지를 열지 못했습니다. 주소가 맞는지, 인터넷에 연결돼 있는지 확인해 주세요.',
    no_history: '돌아갈 이전 페이지가 없습니다.',
    stale_ref: '페이지가 계속 바뀌어 그 자리를 찾지 못했습니다.',
    sensitive_field: '비밀번호나 카드 번호 같은 칸은 제가 채우지 않습니다. 브라우저에서 직접 입력해 주세요.',
    not_editable: '그 자리에는 글을 넣을 수 없습니다.',
    browser_not_focused: 'Torvan 창이 앞에 있지 않아 키를 누를 수 없습니다.',
    invalid_key: '그 키는 누를 수 없습니다.',
    not_attachable: '그 자리에서는 파일을 첨부할 수 없습니다. 브라우저에서 직접 첨부해 주세요.',
    single_file_only: '그 칸은 파일을 하나만 받습니다.',
    attach_unavailable: '이 브라우저에서는 파일을 첨부할 수 없습니다.',
    attach_download_failed: 'Torvan이 파일을 내려받지 못해 아무것도 첨부하지 않았습니다.',
    attach_too_large: '파일이 50MB를 넘어 첨부하지 않았습니다. 브라우저에서 직접 첨부해 주세요.',
    approval_denied: '허락하지 않으셔서 하지 않았습니다.',
    user_declined:
      '허락하지 않으셔서 하지 않았습니다. 된 것처럼 보여도 되지 않은 것이니, 원하시면 다시 말씀해 주세요.',
    already_declined: '이번에는 이미 거부하셔서 하지 않았습니다. 원하시면 다시 말씀해 주세요.',
    user_stopped: '작업을 중지하셔서 더 하지 않았습니다.',
    disabled: '설정에서 꺼져 있어 실행하지 않았습니다.',
    os_permission_missing: 'Torvan에 필요한 시스템 권한이 꺼져 있습니다. 설정의 "컴퓨터 조작"에서 켜 주세요.',
    busy_other_conversation: '다른 대화의 컴퓨터 작업이 답을 기다리고 있습니다. 그 대화를 먼저 마쳐 주세요.',
    app_not_granted: '이 앱은 허락받지 않았습니다.',
    no_target: '화면에 쓸 수 있는 앱 창이 없습니다. 어떤 앱인지 알려 주세요.',
    target_closed: '앱 창이 닫혔습니다.',
    not_front: '다른 창이 앞으로 나와 거기서 멈췄습니다. 어디까지 되었는지 확인해 주세요.',
    password_field: '비밀번호 칸에는 제가 입력하지 않습니다. 직접 입력해 주세요.',
    occluded: '다른 창이 그 자리를 가리고 있습니다.',
    elevated_app: '관리자 권한으로 열린 앱이라 조작할 수 없습니다.',
    screen_unavailable: '화면이 잠겼거나 꺼져 있어 더 할 수 없습니다. 어디까지 되었는지 확인해 주세요.',
    helper_missing:
      'Torvan에서 다른 앱을 조작하는 프로그램이 없거나 실행할 수 없습니다. Torvan을 다시 설치해 주세요.',
    global_shortcut: '다른 앱이나 시스템으로 넘어가는 단축키라 누르지 않았습니다.',
    failed: '도중에 문제가 생겨 끝까지 하지 못했습니다. 일부만 되었을 수 있으니 확인해 주세요.',
    no_answer: 'Torvan이 응답하지 않았습니다.',
    page_closed: '작업하던 Torvan 창이 닫혔거나 새로 고쳐졌습니다. 어디까지 되었는지 확인해 주세요.',
    user_in_control: '지금은 직접 조작하고 계셔서 제가 손대지 않았습니다. 넘겨주신 뒤 다시 요청해 주세요.',
    other: '실행하지 못했습니다.',
  },
};

export type ActTexts = typeof ko;
export type FailureName = keyof ActTexts['failures'];

const en: ActTexts = {
  opened: (title) => `Opened ${quoted(title)}.`,
  wentBack: (title) => `Went back to ${quoted(title)}.`,
  pressed: (name) => `Pressed ${quoted(name)}.`,
  pressedKey: (key) => `Pressed the ${key} key.`,
  filled: (field, text) => `Filled in ${quoted(field)}: ${quoted(text)}`,
  chosen: (field, option) => `Chose ${quoted(option)} in ${quoted(field)}.`,
  ticked: (name, isOn) => (isOn ? `Ticked ${quoted(name)}.` : `Unticked ${quoted(name)}.`),
  attached: (names) => `Attached ${names.map(quoted).join(', ')}.`,
  scrolled: 'Scrolled the page.',
  searched: (words) => `Searched for ${quoted(words)}.`,

  pageSays: (texts) => `It now says: ${texts.map(quoted).join(' ')}`,
  dialogSaid: (message) => `The page told me: ${quoted(message)}`,
  dialogAsked: (message) =>
    `The page asked ${quoted(message)}, and I answered "Cancel". To go on, please confirm it in the browser yourself.`,
  found: (words, count, excerpts) =>
    [
      `${quoted(words)} stands in ${count === 1 ? 'one place' : `${count} places`}:`,
      ...excerpts.map((text) => `> ${asMarkdown(text)}`),
    ].join('\n\n'),
  notFound: (words) => `The page says nothing about ${quoted(words)}.`,
  about: (title, headings, texts) =>
    [
      `This is ${quoted(title)}.`,
      ...texts.map((text) => `> ${asMarkdown(text)}`),
      ...(headings.length > 0 ? [`What it covers:\n\n${list(headings.map((one) => asMarkdown(one)))}`] : []),
    ].join('\n\n'),
  aboutEmpty: (title) => `There is no text to read on ${quoted(title)}.`,
  answered: (title, texts) =>
    [`This is what ${quoted(title)} says:`, ...texts.map((text) => `> ${asMarkdown(text)}`)].join('\n\n'),

  shownTable: (title, table) => `This is the table on ${quoted(title)}:\n\n${table}`,

  openedApp: (app) => `Opened ${quoted(app)}.`,
  written: (field, text) => `Wrote into ${quoted(field)}: ${recalled(text)}`,
  closedApp: (app) => `Closed ${quoted(app)}.`,
  undone: 'Undid the last change.',
  calculated: (sum, result) => `${asMarkdown(sum)} = **${asMarkdown(result)}**`,
  noResult: 'I could not read the result. Please have a look at the calculator.',
  saved: (name) => `Saved ${quoted(name)}.`,
  windowSays: (title, texts) =>
    [`This is what ${quoted(title)} shows:`, ...texts.map((text) => `> ${asMarkdown(text)}`)].join('\n\n'),

  finished: (done) => (done.length === 1 ? (done[0] ?? '') : `This is what I did:\n\n${list(done)}`),
  isAsked: (question, replies) =>
    `The application asks ${quoted(question)} Please tell me what to press: ${replies.map(quoted).join(', ')}`,
  stopped: (done, step, reason) =>
    [
      ...(done.length > 0 ? [`This much is done:\n\n${list(done)}`] : []),
      `I stopped at ${recalled(step)}. ${reason}`,
    ].join('\n\n'),
  interrupted: (done, step) =>
    [
      'The connection broke off before I had finished.',
      ...(done.length > 0 ? [`This much is done:\n\n${list(done)}`] : []),
      ...(step
        ? [`I can't tell whether ${recalled(step)} still happened. Please have a look before you ask again.`]
        : []),
    ].join('\n\n'),

  sending: 'Send',
  notUnderstood:
    'I did not understand what to do there. Please tell me what the button or the field is called.',
  tooLong: 'This was taking too long.',
  noSuchControl: (words) => `I see no button or link that fits ${quoted(words)}.`,
  noSuchField: (words) => `I see no field that fits ${quoted(words)}.`,
  unclear: (parts) => `I can’t tell where this belongs: ${parts.map(quoted).join(', ')}`,
  whichField: 'I can’t tell which field this belongs in. Please tell me what it is called.',
  severalControls: (name, count) =>
    `There are ${count} of ${quoted(name)}. Please tell me which one, by what stands beside it.`,
  isDisabled: (name) => `${quoted(name)} can’t be used at the moment.`,
  noSuchOption: (option, options) =>
    `The list has no ${quoted(option)}.${options.length > 0 ? ` It offers ${options.map(quoted).join(', ')}.` : ''}`,
  notTaken: (field) => `${quoted(field)} did not take what I typed.`,
  notAccepted: (fields, message = '') =>
    `The page did not accept it.${message && ` It says: ${quoted(message)}`}${fields.length > 0 ? ` It wants another look at ${fields.map(quoted).join(', ')}.` : ''}`,
  onlyByHand: (field) => `${quoted(field)} is a field that I can’t fill in. Please choose there yourself.`,
  noSuchFile: (words) => `The project has no file that fits ${quoted(words)}.`,
  needsHttps:
    'Torvan only attaches files that it can fetch from an https address, and this service has none. Please attach the file in the browser yourself.',
  severalFiles: (names) => `Several files fit. Please tell me which one: ${names.map(quoted).join(', ')}`,
  noSuchApp: (name) => `I could not find ${quoted(name)} on this computer. Which application do you mean?`,
  isForbidden: (name) =>
    `${quoted(name)} is an application that I may never control. Please do this part yourself; for a web page, tell me its address.`,
  staysOff: 'Computer control is off. You can turn it on in the settings, under "Computer control".',
  textField: 'the text',
  noTextField: 'There is no place to write in this window.',
  partlyWritten: (field) => `Only a part of it may stand in ${quoted(field)}. Please have a look.`,
  steppedIn: 'You were using the computer yourself, so I left it.',
  asksForName: 'The application asks for a name to save it under. Please tell me one.',
  noSaveAs: 'I found no way to save it under another name, so I left it unsaved.',
  notSaved: 'The application still shows its window for saving. Please check the name and the folder.',
  noPage: 'No page is open in the browser. Please tell me the address.',

  failures: {
    browser_unavailable: 'The browser is not open.',
    tabs_full: 'All tabs of the browser are in use. Please close one and ask again.',
    browser_busy: 'The browser is still busy with something else.',
    browser_timeout: 'The page did not answer in time, so I can’t tell whether it happened.',
    blocked_url: 'This is an address that I may not open. You can open it in the browser yourself.',
    navigation_failed: 'The page could not be opened. Please check the address and your connection.',
    no_history: 'There is no earlier page to go back to.',
    stale_ref: 'The page kept changing, and I lost the place.',
    sensitive_field:
      'I don’t fill in passwords, card numbers and the like. Please type this in the browser yourself.',
    not_editable: 'No text can be put there.',
    browser_not_focused: 'I can’t press keys while Torvan’s window is not the active one.',
    invalid_key: 'That is not a key I can press.',
    not_attachable: 'No file can be attached there. Please attach it in the browser yourself.',
    single_file_only: 'That field takes one file only.',
    attach_unavailable: 'This browser can’t attach files.',
    attach_download_failed: 'Torvan could not fetch the file, so nothing was attached.',
    attach_too_large: 'The file is larger than 50 MB and was not attached. Please attach it yourself.',
    approval_denied: 'You did not allow it, so I left it.',
    user_declined:
      'You did not allow it, so it was not done, even where it looks like it. If you want it after all, just ask again.',
    already_declined:
      'You have just declined this, so it was not done. If you want it after all, just ask again.',
    user_stopped: 'You stopped the work, so I left it there.',
    disabled: 'This is turned off in the settings.',
    os_permission_missing:
      'Torvan lacks a permission of the system. You can grant it in the settings, under "Computer control".',
    busy_other_conversation:
      'Another conversation is using the computer and waits for your answer. Please finish that first.',
    app_not_granted: 'I have no permission to use this application.',
    no_target: 'I see no window that I may use. Please tell me which application you mean.',
    target_closed: 'The window has been closed.',
    not_front: 'Another window came to the front, so I stopped there. Please check how far I came.',
    password_field: 'I don’t type passwords. Please enter it yourself.',
    occluded: 'Another window covers that place.',
    elevated_app: 'This application runs as administrator, and I can’t control it.',
    screen_unavailable: 'The screen is locked or turned off, so I can’t go on. Please check how far I came.',
    helper_missing:
      'The part of Torvan that controls other applications is missing or can’t be started. Please install Torvan again.',
    global_shortcut: 'These keys would reach other applications or the system, so I did not press them.',
    failed:
      'Something went wrong on this computer before I had finished. A part of it may have been done, so please have a look.',
    no_answer: 'Torvan did not answer.',
    page_closed:
      'The Torvan window that I was working from was closed or reloaded. Please check how far I came.',
    user_in_control: 'You have taken control of the browser, so I left it alone. Hand it back and ask again.',
    other: 'It could not be done.',
  },
};

export const actTexts: Record<LanguageCode, ActTexts> = { ko, en };
