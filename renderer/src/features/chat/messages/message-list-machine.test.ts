/*
 * Checks which state the message list's machine reaches after a sequence of events. Each row of
 * the table holds a name, the events to send and the expected state. Most sequences begin with
 * RESOLVE, which sorts the view by the ids, the status and the flags; later events then move it
 * on.
 */
import { expect, test } from 'vitest';
import { createActor } from 'xstate';
import { messageListMachine } from './message-list-machine.ts';

type MachineEvent = Parameters<ReturnType<typeof start>['send']>[0];

const start = () => createActor(messageListMachine).start();
/**
 * Describes a loaded, idle conversation "1". The fields in more are spread last and so replace
 * these: resolve(own) sets the streaming id to "1" but leaves the status idle, which stands for a
 * stream that has ended.
 */
const resolve = (more: object = {}): MachineEvent => ({
  type: 'RESOLVE',
  viewingChatId: '1',
  streamingChatId: null,
  chatStatus: 'idle',
  isEmpty: false,
  isError: false,
  ...more,
});
const own = { streamingChatId: '1' };
const newChat = { viewingChatId: null, isEmpty: true };

test.each<[string, MachineEvent[], unknown]>([
  ['a history', [resolve()], { idle: 'fromHistory' }],
  ['an empty conversation', [resolve({ isEmpty: true })], { idle: 'empty' }],
  ['an error', [resolve({ ...own, chatStatus: 'streaming', isError: true })], 'historyError'],
  ['its own stream', [resolve({ ...own, chatStatus: 'streaming' })], 'streaming'],
  ['a stream that has ended', [resolve(own)], { idle: 'fromStream' }],
  [
    'stored messages while another conversation streams',
    [resolve({ streamingChatId: '2', chatStatus: 'streaming' })],
    { idle: 'fromHistory' },
  ],
  [
    'a new conversation while another streams',
    [resolve({ ...newChat, chatStatus: 'request' })],
    { idle: 'empty' },
  ],
  ['a question', [resolve(newChat), { type: 'SEND_MESSAGE' }], 'streamRequesting'],
  [
    'stored messages if an answer starts without a question',
    [resolve(), { type: 'STREAM_START' }],
    { idle: 'fromHistory' },
  ],
  [
    'a question that fails',
    [resolve(), { type: 'SEND_MESSAGE' }, { type: 'STREAM_ERROR' }],
    { idle: 'fromStream' },
  ],
  [
    'a complete answer, until it is settled',
    [resolve({ ...own, chatStatus: 'streaming' }), { type: 'STREAM_COMPLETE' }, { type: 'SEND_MESSAGE' }],
    'syncing',
  ],
  ['another conversation', [resolve(), { type: 'CHAT_CHANGED' }], 'historyLoading'],
])('the view shows %s', (_case, events, state) => {
  // A new actor for each row keeps states from leaking between cases. Nested states are objects
  // such as { idle: 'empty' }, so they are compared by content.
  const actor = start();
  for (const event of events) actor.send(event);
  expect(actor.getSnapshot().value).toEqual(state);
});
