import type { BrowserToolResult } from '#shared/embedded-browser/browser-tools.ts';

/** Read by the service's agent, so they also tell it what to do next. */
const messages = {
  unknown_tool: '그런 브라우저 도구는 없습니다.',
  browser_unavailable: '이 대화에서 연 브라우저 탭이 없습니다. browser_navigate로 페이지를 먼저 여세요.',
  tabs_full: '브라우저 탭이 가득 차서 새로 열지 못했습니다. 사용자에게 탭을 닫아 달라고 하세요.',
  browser_busy: '이전 브라우저 조작이 아직 끝나지 않았습니다.',
  browser_error: '브라우저 조작에 실패했습니다.',
  user_in_control:
    '사용자가 브라우저를 직접 조작하고 있습니다. 다시 시도하지 말고, 조작이 끝나면 알려 달라고 하세요.',
  user_declined:
    '사용자가 이 조작을 허용하지 않아 아무것도 보내지 않았습니다. 페이지에 된 것처럼 보여도 되지 않은 것입니다. 다른 방법으로 시도하지 말고, 거부되어 하지 않았다고 답하세요.',
  already_declined:
    '사용자가 이번 요청에서 이미 거부한 조작이라 다시 묻지 않았고 하지 않았습니다. 그렇게 답하세요. 사용자가 다시 요청하면 그때 한 번 더 묻습니다.',
} as const;

export type RefusalCode = keyof typeof messages;

export function refusal(code: RefusalCode): BrowserToolResult {
  return { ok: false, error: { code, message: messages[code] } };
}
