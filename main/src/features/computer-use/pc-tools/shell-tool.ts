import { ComputerToolError } from '../tool-error.ts';
import { type CommandKind, isCommandOf } from './command-rules.ts';
import { statusOf } from './files.ts';
import { type PcTool, requireConsent, shorten, textIn, textsIn } from './pc-tool.ts';
import { absolutePath } from './places.ts';
import { readsOnly } from './reads-only.ts';
import { runShellCommand } from './run-shell-command.ts';

const MOST_WATCHED = 50;

/** Commands that the user could not undo, or whose effect the text does not show. */
const forbidden: [CommandKind, string][] = [
  [
    'script_interpreter',
    '스크립트 실행기는 PC에서 쓰지 않는다. 파일을 가공하려면 computer_upload_file로 서버 셸에 올려 처리하고 computer_save_file로 저장한다.',
  ],
  [
    'content_write',
    '셸 명령으로 파일 내용을 쓰지 않는다. 결과 파일은 서버 셸에서 만들어 computer_save_file로 저장한다.',
  ],
  [
    'permanent_delete',
    '되돌릴 수 없는 삭제 명령은 실행하지 않는다. 지울 항목은 computer_trash로 휴지통에 보낸다.',
  ],
];

const noted: [CommandKind, string][] = [
  ['protection_change', '파일의 읽기 전용·숨김·권한 같은 보호를 바꾸는 명령이에요.'],
  ['printing', '인쇄하는 명령이에요(프린터로 바로 나가요).'],
];

/** For all other commands that are not known to only read. */
const MAY_CHANGE = '파일이나 설정을 바꾸거나 지울 수 있는 명령이에요.';

/** `allowed` holds the conversations in which the user has agreed to all commands that only read. */
export const shellTool =
  (allowed: Set<string>): PcTool =>
  async (options, call) => {
    const { platform, folders } = options;
    const command = textIn(call.input, 'command').trim();
    if (!command) throw new ComputerToolError('invalid_input', 'command(실행할 명령)가 필요하다.');
    for (const [rule, message] of forbidden) {
      if (isCommandOf(rule, platform, command)) throw new ComputerToolError('blocked', message, { rule });
    }
    const purpose = textIn(call.input, 'purpose');
    const known = noted.filter(([kind]) => isCommandOf(kind, platform, command)).map(([, note]) => note);
    const notes = known.length > 0 || readsOnly(platform, command) ? known : [MAY_CHANGE];
    const report = await consent();

    const watched = textsIn(call.input, 'watch_paths')
      .slice(0, MOST_WATCHED)
      .map((path) => absolutePath(path, folders.home));
    const before = await Promise.all(watched.map(traceOf));
    const cwd = absolutePath(textIn(call.input, 'cwd') || '~', folders.home);
    const timeoutSec = Number(call.input.timeout_sec) || undefined;
    const finished = await runShellCommand(options, { command, cwd, timeoutSec }, call.signal);
    const after = await Promise.all(watched.map(traceOf));

    const changed = watched.flatMap((path, index) => {
      const change = changeOf(before[index], after[index]);
      return change ? [{ path, change }] : [];
    });
    const done = `명령을 실행했다(대상: ${shorten(purpose || command, 60)})`;
    return {
      done: [done, report].filter(Boolean).join('\n'),
      ...finished,
      ...(changed.length > 0 && { user_docs_changed: changed }),
    };

    /** Returns what the agent is told about the user's decision. */
    async function consent(): Promise<string> {
      const refusals = {
        unanswered: '사용자가 명령 실행 확인에 답하지 않았다.',
        denied:
          notes.length > 0
            ? `사용자가 이 명령 실행을 거부했다(${notes.join(' ')}). 같은 결과를 내는 다른 명령도 쓰지 않는다.`
            : '사용자가 이 명령 실행을 거부했다. 같은 명령을 되풀이하지 않는다.',
        target: purpose || command.slice(0, 80),
      };
      if (notes.length > 0) {
        await requireConsent(call, { tool: 'shell', command, purpose, notes }, refusals);
        return '사용자가 카드에서 이 명령을 허용했다(읽기만 하는 명령이 아니면 명령마다 묻는다).';
      }
      if (options.mode() !== 'ask' || allowed.has(call.conversationId)) return '';
      const request = { tool: 'shell' as const, command, purpose, conversationAllow: true };
      if ((await requireConsent(call, request, refusals)) === 'once') return '';
      allowed.add(call.conversationId);
      return '사용자가 이 대화의 PC 명령을 계속 허용했다.';
    }
  };

/** Changes when the file does. Undefined if the file does not exist. */
async function traceOf(path: string): Promise<string | undefined> {
  const status = await statusOf(path).catch(() => undefined);
  return status && `${status.size} ${status.mtimeMs}`;
}

function changeOf(before: string | undefined, after: string | undefined) {
  if (before === after) return undefined;
  if (before === undefined) return 'created';
  return after === undefined ? 'gone' : 'changed';
}
