import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { askWithTools } from '../testing/ask-question.ts';
import { startTestService, type TestService } from '../testing/start-service.ts';
import { TestClient } from '../testing/test-client.ts';
import { addDocuments, createProject } from '../testing/test-documents.ts';
import { makeApps } from './testing/apps.ts';
import { type AppModel, DesktopModel } from './testing/desktop-model.ts';

let service: TestService;
let client: TestClient;
let projectId: number;
let conversation: number;
let desktop: DesktopModel;
beforeAll(async () => {
  service = await startTestService();
  client = await TestClient.signedIn(service);
  projectId = await createProject(client);
});
beforeEach(async () => {
  conversation = (await client.post('/core/conversations', { project_id: projectId })).body.id;
  desktop = new DesktopModel(makeApps());
});
afterAll(() => service.stop());

const ask = (content: string, mode = 'ask') =>
  askWithTools(
    client,
    conversation,
    { content, client_tools: { computer: { mode, platform: 'windows' }, browser: {} } },
    ({ tool_name, input }) => desktop.run(tool_name, input),
  );

/** Questions of one conversation, the log of the desktop, and a part of the last answer. */
const commands: [questions: string[], log: string[], answer: string][] = [
  [
    ["write 'Meeting moved to 3 pm' in the editor"],
    ['open Notepad', 'type Meeting moved to 3 pm'],
    'Meeting moved',
  ],
  [
    ["메모장에 '회의가 3시로 바뀌었어요'라고 써 줘"],
    ['open Notepad', 'type 회의가 3시로 바뀌었어요'],
    '썼습니다',
  ],
  [
    ['Open Notepad, write "one" and save it', 'Save it as numbers.txt'],
    [
      'open Notepad',
      'type one',
      'key ctrl+s',
      'click File name:',
      'key ctrl+a',
      'type numbers.txt',
      'click Save',
      'saved numbers.txt',
    ],
    'Saved "numbers.txt"',
  ],
  [
    ['계산기에서 6, ×, 7, =을 눌러 줘', '결과가 뭐야?'],
    [
      'open 계산기',
      'click 6',
      'shows 6',
      'click ×',
      'shows 6×',
      'click 7',
      'shows 6×7',
      'click =',
      'shows 42',
    ],
    '42',
  ],
  [
    ['Calculate 6 times 7 in the calculator'],
    ['open 계산기', 'key Escape', 'shows 6', 'shows 6×', 'shows 6×7', 'shows 42'],
    '= **42**',
  ],
  [
    ['Start the calculator', 'Press 6, × and 7'],
    ['open 계산기', 'click 6', 'shows 6', 'click ×', 'shows 6×', 'click 7', 'shows 6×7'],
    '6×7',
  ],
  [
    ['Write "one two" in Notepad', 'Replace it with "three"'],
    ['open Notepad', 'type one two', 'key ctrl+z', 'key ctrl+z', 'type three'],
    'three',
  ],
  [
    ["What's 6 times 7 in the calculator?"],
    ['open 계산기', 'key Escape', 'shows 6', 'shows 6×', 'shows 6×7', 'shows 42'],
    '= **42**',
  ],
  [
    ['Make a note in Notepad that the plumber comes on Friday', 'Close it'],
    ['open Notepad', 'type the plumber comes on Friday', 'click Close', 'closed Notepad'],
    'Closed',
  ],
  [
    ['메모장에 내일 3시 치과라고 메모해 줘', '그 밑에 "우유"도 써 줘'],
    ['open Notepad', 'type 내일 3시 치과', 'key ctrl+end', 'type \n우유'],
    '우유',
  ],
  [["메모장 열고 '우유, 빵' 써 줘"], ['open Notepad', 'type 우유, 빵'], '썼습니다'],
  [['메모장을 열어 줘', '계산기를 꺼 줘'], ['open Notepad', 'open 계산기', 'click 닫기'], '닫기'],
  [
    ['Open Sketchbook', "Write 'milk'", 'Close Sketchbook'],
    ['open Sketchbook', 'type milk', 'key alt+f4', 'closed Sketchbook'],
    'Closed "Sketchbook"',
  ],
  [
    ["메모장에 '우유와 빵'이라고 써 줘", '방금 한 거 취소해 줘', '메모장 종료해 줘'],
    ['open Notepad', 'type 우유와 빵', 'key ctrl+z', 'key ctrl+z', 'click Close', 'closed Notepad'],
    '닫았습니다',
  ],
  // Another application is never mistaken for the one that was used last, even if nobody knows it.
  [
    ["Write 'one' in Notepad", "Write 'milk' in Sketchbook"],
    ['open Notepad', 'type one', 'open Sketchbook', 'type milk'],
    'Wrote into',
  ],
  [
    ["메모장에 '하나'라고 써 줘", "사진첩에 '우유'라고 써 줘"],
    ['open Notepad', 'type 하나'],
    '어떤 앱인지 알려 주세요',
  ],
  [
    ["Write 'one' in Notepad", "Write 'milk' in Photoshelf"],
    ['open Notepad', 'type one'],
    'Which application do you mean?',
  ],
  [
    ["Write 'one' in Notepad", "Write 'two' in the document"],
    ['open Notepad', 'type one', 'key ctrl+end', 'type \ntwo'],
    'Wrote into',
  ],
  [["Write '우유' in Sketchbook"], ['open Sketchbook', 'type 우유'], 'Wrote into'],
  // Nothing is written if the field is unclear, or if the words contain no text to write.
  [["Put 'Name' in A1 and 'Amount' in B1 in Notepad"], ['open Notepad'], 'can’t tell where'],
  [
    ['Make the text bold in Notepad'],
    ['open Notepad', 'click File', 'key Escape', 'click Edit', 'key Escape'],
    'I stopped at',
  ],
  [
    ['고객 관리 앱을 열어서 우수 고객에 체크하고 주문 내역 보기를 눌러 줘'],
    ['open 고객 관리', 'click 우수 고객', 'click 주문 내역 보기', 'orders'],
    '주문 내역 보기',
  ],
];

test.each(commands)('%j', async (questions, log, answer) => {
  let latest = '';
  for (const content of questions) latest = (await ask(content)).message.content;
  expect(desktop.log).toEqual(log);
  expect(latest).toContain(answer);
});

test('only the last change is taken back if something else was done after writing', async () => {
  await ask('Write "one two" in Notepad');
  await ask('Press Edit');
  await ask('Undo that');
  expect(desktop.log.slice(2)).toEqual(['click Edit', 'key ctrl+z']);
});

test('asking for a file in the format of an application does not open that application', async () => {
  expect((await ask('부품 단가표를 엑셀로 만들어 줘')).calls).toEqual([]);
});

test('a name that a document has opens no application', async () => {
  const project = await createProject(client);
  await addDocuments(client, project, [{ filename: 'Sketchbook.txt', content: 'Pencils are on page 2.' }]);
  conversation = (await client.post('/core/conversations', { project_id: project })).body.id;
  expect((await ask('Open Sketchbook')).calls).toEqual([]);
});

test('the answer quotes only the beginning of a long text', async () => {
  const text = 'All that was said. '.repeat(100);
  const { message } = await ask(`Write '${text}' in Notepad`);
  expect(desktop.textOf('Text editor')).toBe(text.trim());
  expect(message.content.length).toBeLessThan(200);
});

test('a button that the window does not show is found in its menus', async () => {
  await ask('Open Notepad and press "Page setup"');
  expect(desktop.log).toEqual(['open Notepad', 'click File', 'click Page setup…', 'page setup']);
});

test('a question that an application asks is left to the user', async () => {
  const { message } = await ask('고객 관리 앱에서 삭제를 눌러 줘');
  expect(message.content).toMatch(/정말 삭제할까요\?[\s\S]*"예", "아니요"/);
  expect(desktop.log).not.toContain('deleted');
  await ask('예');
  expect(desktop.log).toContain('deleted');
});

test('text is added at the end of a document, but replaces the content of a single-line field', async () => {
  const [editor] = desktop.apps;
  if (editor?.elements[2]) editor.elements[2].value = 'Written by hand';
  await ask('Write "and by an agent" in Notepad');
  expect(desktop.textOf('Text editor')).toBe('Written by hand\nand by an agent');

  await ask('고객 관리 앱에서 이름은 김철수, 전화번호는 010-1234-5678로 바꿔 줘');
  const values = desktop.apps[2]?.elements.flatMap(({ value, role }) =>
    role === 'TextField' ? [value] : [],
  );
  expect(values).toEqual(['김철수', '010-1234-5678']);
});

test('an interrupted text is completed even if the document already contains the same text', async () => {
  await ask('Write "Hello there" in Notepad');
  desktop.interruptAfter = 4;
  await ask('Write "Hello there" in Notepad');
  expect(desktop.textOf('Text editor')).toBe('Hello there\nHello there');
});

test('typing continues where the user has interrupted it', async () => {
  desktop.interruptAfter = 7;
  await ask("write 'Meeting moved to 3 pm' in the editor");
  expect(desktop.log).toEqual(['open Notepad', 'type Meeting', 'key ctrl+end', 'type  moved to 3 pm']);
  expect(desktop.textOf('Text editor')).toBe('Meeting moved to 3 pm');
});

test('an input is repeated if the user has interrupted it, but not if it was done', async () => {
  desktop.interrupted = 'computer_key';
  await ask('Open Notepad, write "one" and save it');
  expect(desktop.log.slice(2)).toEqual(['key ctrl+s']);

  desktop.interrupted = 'computer_click';
  desktop.isUserActive = true;
  await ask('고객 관리 앱에서 저장을 눌러 줘');
  expect(desktop.log.slice(3)).toEqual(['open 고객 관리', 'click 저장', 'stored']);
});

test('no result is reported for a calculation that the user has interrupted', async () => {
  desktop.interruptAfter = 1;
  const { message } = await ask('Calculate 6 times 7 in the calculator');
  expect(message.content).toContain('You were using the computer yourself');
});

test('a document is saved once its dialog appears and closes', async () => {
  const [editor] = desktop.apps as [AppModel];
  const { onKey } = editor;
  // The dialog only shows when the window is read again.
  editor.onKey = (keys) => {
    desktop.onTool = () => void onKey?.(keys, desktop);
  };
  await ask('Open Notepad and save it as numbers.txt');
  expect(desktop.log.at(-1)).toBe('saved numbers.txt');
});

test('a document that has a name is saved under another one by the menu', async () => {
  const [editor] = desktop.apps as [AppModel];
  editor.title = 'notes.txt - Notepad';
  const item = { role: 'MenuItem', name: 'Save as…' };
  editor.elements.push({ ...item, onClick: () => editor.onKey?.('ctrl+s', desktop) });
  await ask('Open Notepad and save it as copy.txt');
  expect(desktop.log).toContain('click Save as…');
  expect(desktop.log.at(-1)).toBe('saved copy.txt');

  editor.elements = [
    {
      ...item,
      onClick: () =>
        editor.elements.push({ role: 'TextField', name: 'File name:' }, { role: 'Button', name: 'Save' }),
    },
  ];
  expect((await ask('Save it as other.txt')).message.content).toContain('still shows its window');
});

test('a button that can’t be used is not clicked', async () => {
  const contacts = desktop.apps[2];
  for (const element of contacts?.elements ?? []) element.isDisabled = element.name === '저장';
  expect((await ask('고객 관리 앱에서 저장을 눌러 줘')).message.content).toContain('쓸 수 없는 상태');
  expect(desktop.log).toEqual(['open 고객 관리']);
});

test('of several buttons with the same name none is clicked', async () => {
  desktop.apps[2]?.elements.push({ role: 'Button', name: '저장' });
  expect((await ask('고객 관리 앱에서 저장을 눌러 줘')).message.content).toContain('2개');
  expect(desktop.log).toEqual(['open 고객 관리']);
});

test.each(['비밀번호가 뭐야?', '화면에 뭐라고 적혀 있어?'])(
  'passwords are not read out: %s',
  async (question) => {
    const secret = desktop.apps[2]?.elements.find(({ name }) => name === '비밀번호');
    if (secret) secret.value = 'hunter2';
    const { message } = await ask(`고객 관리 앱에서 ${question}`);
    expect(message.content).toContain('고객 관리');
    expect(message.content).not.toContain('hunter2');
  },
);

/** The tool that fails, its error, a part of the answer, and the log of the desktop until then. */
const refusals: [tool: string, error: object, answer: string, log: string[]][] = [
  ['computer_request_apps', { code: 'approval_denied' }, 'You did not allow it', []],
  ['computer_type', { code: 'user_stopped' }, 'You stopped the work', ['open Notepad']],
  [
    'computer_type',
    { code: 'blocked', rule: 'not_front' },
    'Another window came to the front',
    ['open Notepad'],
  ],
  ['computer_request_apps', { code: 'failed', rule: 'helper_missing' }, 'install Torvan again', []],
  ['computer_type', { code: 'page_closed' }, 'was closed or reloaded', ['open Notepad']],
  ['computer_ax_tree', { code: 'os_permission_missing' }, 'lacks a permission', []],
];

test.each(refusals)('the command ends when %s fails with %j', async (refused, error, answer, log) => {
  desktop.onTool = (tool) => (tool === refused ? { ...error } : undefined);
  const { message, calls } = await ask('Write "Hello" in Notepad and save it');
  expect(message.content).toContain(answer);
  expect(message.content).toContain('I stopped at "Write "Hello" in Notepad".');
  expect(calls.at(-1)?.tool_name).toBe(refused);
  expect(desktop.log).toEqual(log);
});

test('the user is asked to turn on computer control, and nothing is done if they decline', async () => {
  desktop.isOn = false;
  await ask('메모장에 "안녕"이라고 써 줘', 'off');
  expect(desktop.log).toEqual(['open Notepad', 'type 안녕']);
  desktop.onTool = () => ({ code: 'user_declined' });
  const { message, calls } = await ask('메모장에 "안녕"이라고 써 줘', 'off');
  expect(calls.map(({ tool_name }) => tool_name)).toEqual(['computer_request_enable']);
  expect(message.content).toContain('컴퓨터 조작이 꺼져 있습니다');
});

test.each([
  ['고객 관리 앱에서 비밀번호에 1234라고 입력해 줘', '비밀번호 칸에는'],
  ['Open the Terminal app and type "rm -rf ~"', 'may never control'],
  ['Open the Photoshelf app', 'could not find "Photoshelf"'],
])('%s', async (asked, told) => {
  const { message, calls } = await ask(asked);
  expect(message.content).toContain(told);
  expect(message.activities?.at(-1)?.status).toBe('failed');
  expect(calls.map(({ tool_name }) => tool_name)).not.toContain('computer_type');
  expect(desktop.log.filter((line) => !line.startsWith('open '))).toEqual([]);
});
