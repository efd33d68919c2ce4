import { atom } from 'jotai';
import { viewingChatIdAtom } from '#renderer/features/layout/viewing-chat.ts';
import { pageStore } from '#renderer/shared/page-store.ts';
import type { ToolCall } from '#shared/service-api/runs.ts';

/** A tool call that waits for a decision of the user. */
export interface AwaitingCall {
  readonly callId: string;
  readonly conversationId: string;
  /** The tool's family, with which its name begins. */
  readonly family: string;
  /** Whether it waits until its user has signed in somewhere, rather than for consent. */
  readonly isSignIn: boolean;
}

export const awaitingCallsAtom = atom<readonly AwaitingCall[]>([]);

export const viewedAwaitingAtom = atom((get) => {
  const id = get(viewingChatIdAtom);
  return get(awaitingCallsAtom).find(({ conversationId }) => conversationId === id);
});

export function setAwaiting(call: ToolCall, isAwaiting: boolean, isSignIn = false): void {
  const { call_id: callId, conversation_id, tool_name } = call;
  const calls = pageStore.get(awaitingCallsAtom);
  if (calls.some((each) => each.callId === callId) === isAwaiting) return;
  const [family = ''] = tool_name.split('_');
  const entry = { callId, conversationId: String(conversation_id), family, isSignIn };
  pageStore.set(
    awaitingCallsAtom,
    isAwaiting ? [...calls, entry] : calls.filter((each) => each.callId !== callId),
  );
}
