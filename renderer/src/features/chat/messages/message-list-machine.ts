import { setup } from 'xstate';
import type { ChatStatus } from '../run/chat-runs.ts';

interface Resolution {
  viewingChatId: string | null;
  streamingChatId: string | null;
  chatStatus: ChatStatus;
  isEmpty: boolean;
  isError: boolean;
}

type MessageListEvent =
  | { type: 'CHAT_CHANGED' }
  | ({ type: 'RESOLVE' } & Resolution)
  /** A question was sent. */
  | { type: 'SEND_MESSAGE' }
  | { type: 'STREAM_START' }
  | { type: 'STREAM_COMPLETE' }
  | { type: 'STREAM_ERROR' };

const isStreamed = (status: ChatStatus) => (event: Resolution) =>
  event.viewingChatId !== null &&
  event.viewingChatId === event.streamingChatId &&
  event.chatStatus === status;

/** The state that follows a `RESOLVE` event: that of the first test that is true. */
const resolutions: readonly { test: (event: Resolution) => boolean; target: string }[] = [
  { test: ({ isError }) => isError, target: '.historyError' },
  { test: isStreamed('streaming'), target: '.streaming' },
  { test: isStreamed('syncing'), target: '.syncing' },
  { test: isStreamed('request'), target: '.streamRequesting' },
  { test: isStreamed('idle'), target: '.idle.fromStream' },
  { test: ({ isEmpty }) => isEmpty, target: '.idle.empty' },
  { test: () => true, target: '.idle.fromHistory' },
];

/** Determines what the view of a conversation shows, and whether an answer is streaming. */
export const messageListMachine = setup({ types: { events: {} as MessageListEvent } }).createMachine({
  id: 'messageList',
  initial: 'historyLoading',
  on: {
    CHAT_CHANGED: '.historyLoading',
    RESOLVE: resolutions.map(({ test, target }) => ({ guard: ({ event }) => test(event), target })),
  },
  states: {
    historyLoading: {},
    historyError: {},
    idle: {
      initial: 'empty',
      states: { empty: {}, fromHistory: {}, fromStream: {} },
      on: { SEND_MESSAGE: 'streamRequesting' },
    },
    streamRequesting: { on: { STREAM_START: 'streaming', STREAM_ERROR: 'idle.fromStream' } },
    streaming: { on: { STREAM_COMPLETE: 'syncing', STREAM_ERROR: 'idle.fromStream' } },
    syncing: {},
  },
});
