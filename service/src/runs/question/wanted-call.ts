import type { RunRequest, ToolCall } from '#shared/service-api/runs.ts';

type Call = Pick<ToolCall, 'tool_name' | 'input'>;

const address = /https?:\/\/\S+/;
const going = /열어|접속|이동|들어가|\b(open|visit|browse|go to)\b/i;
const looking = /(화면|스크린샷).*(봐|보여|찍|캡처)|\bscreenshot\b|\bmy screen\b/i;
const opening =
  /(메모장|계산기|엑셀|워드|파워포인트)(을|를)? ?(열어|켜|실행)|\b(?:open|launch|start) (notepad|calculator|textedit|excel|word|powerpoint)\b/i;

/** What a question wants done on the user's machine, if that offers the tools for it. */
export function wantedCall(question: string, tools: RunRequest['client_tools']): Call | undefined {
  const url = address.exec(question)?.[0];
  if ('browser' in tools && url && going.test(question))
    return { tool_name: 'browser_navigate', input: { url } };
  if (!('computer' in tools)) return undefined;

  const [, korean, , , english] = opening.exec(question) ?? [];
  const app = korean ?? english;
  if (!app && !looking.test(question)) return undefined;
  const { mode } = (tools.computer ?? {}) as { mode?: string };
  if (mode === 'off') return { tool_name: 'computer_request_enable', input: { reason: question } };
  return app
    ? { tool_name: 'computer_request_apps', input: { apps: [app], reason: question } }
    : { tool_name: 'computer_screenshot', input: {} };
}
