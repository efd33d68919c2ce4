/*
 * Drives a real connection through in-memory streams: each test plays the browser by writing
 * zero-terminated JSON to the input, then checks how promises and events come out. Answers must
 * carry the id that the connection assigned, which counts from 1 for every new connection, so the
 * ids are written out by hand.
 */
import { PassThrough } from 'node:stream';
import { expect, test, vi } from 'vitest';
import { DevToolsConnection } from './devtools-connection.ts';

const messages = (...list: object[]) => list.map((message) => `${JSON.stringify(message)}\0`).join('');

test('an answer is heard before what happened after it, also when both arrive at once', async () => {
  const input = new PassThrough();
  const { browser } = new DevToolsConnection(new PassThrough(), input);
  const heard: string[] = [];
  browser.on('Target.targetDestroyed', ({ targetId }) => heard.push(targetId));
  // The additional microtask shows that the pause after an answer outlasts several steps of the
  // awaiting code, not just the first.
  const ask = async () => {
    await browser.send('Browser.getVersion');
    await Promise.resolve();
    heard.push('answer');
  };
  const answered = ask();
  const destroyed = (targetId: string) => ({ method: 'Target.targetDestroyed', params: { targetId } });
  // One write makes one chunk, so all three messages are queued before the first is handled.
  input.write(messages(destroyed('before'), { id: 1, result: {} }, destroyed('after')));
  await answered;
  await expect.poll(() => heard).toEqual(['before', 'answer', 'after']);
});

test('a command that comes between two documents of a page is given again', async () => {
  const input = new PassThrough();
  const output = new PassThrough();
  const page = new DevToolsConnection(output, input).session('page');
  const closed = page.send('Page.close');
  input.write(messages({ id: 1, error: { message: 'Not attached to an active page' } }));
  // The repeat gets a fresh id after a short pause, while the caller keeps its first promise.
  await vi.waitFor(() => expect(String(output.read())).toContain('"id":2,"method":"Page.close"'));
  input.write(messages({ id: 2, result: {} }));
  await closed;
});

test('a page that crashes leaves no question open', async () => {
  const input = new PassThrough();
  const page = new DevToolsConnection(new PassThrough(), input).session('page');
  const asked = page.send('Runtime.evaluate', { expression: '1' });
  input.write(messages({ sessionId: 'page', method: 'Inspector.targetCrashed', params: {} }));
  await expect(asked).rejects.toThrow('The page has crashed');
});

test('nobody waits for a browser that has gone', async () => {
  const input = new PassThrough();
  const connection = new DevToolsConnection(new PassThrough(), input);
  const page = connection.session('page');
  const early = page.send('Page.reload');
  // Rejects what is pending and marks the session as over, so the next command fails without being
  // written.
  connection.forget('page');
  await expect(early).rejects.toThrow('The page has closed');
  await expect(page.send('Page.reload')).rejects.toThrow('The page has closed');
  const late = connection.browser.send('Browser.getVersion');
  input.destroy();
  await expect(late).rejects.toThrow('The browser has closed');
});
