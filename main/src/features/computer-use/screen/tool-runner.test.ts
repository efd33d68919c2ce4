import { expect, test, vi } from 'vitest';
import { HelperError } from '../driver/computer-driver.ts';
import type { SimulatedElement } from '../testing/simulated-desktop.ts';
import { SimulatedRun, withoutWaiting, withSimulatedTime } from '../testing/simulated-run.ts';
import { createScreenExecutor } from './create-screen-executor.ts';
import { createScreenToolRunner } from './tool-runner.ts';

withSimulatedTime();

const button: SimulatedElement = { role: 'AXButton', title: 'Next', box: [110, 110, 80, 20] };
const field: SimulatedElement = { role: 'AXTextField', title: 'Name', box: [110, 150, 80, 20] };

function start(elements: SimulatedElement[] = [button, field]) {
  const run = new SimulatedRun();
  const notes = run.desktop.addApp({ id: 'notes.app', name: 'Notes' }, elements);
  run.access.grant('turn', [notes], 'once');
  const executor = createScreenExecutor(run.context);
  const runner = createScreenToolRunner({ exe: executor, session: run.session });
  const use = (tool: string, input: Record<string, unknown> = {}, turnId = 'turn') =>
    withoutWaiting(runner.run(run.call(turnId), `computer_${tool}`, input));
  /** The user presses a key now, and nothing afterwards. */
  const touch = () => {
    const since = performance.now();
    run.desktop.onCommand = () => {
      const quiet = (performance.now() - since) / 1000;
      run.desktop.idle = { key: quiet, press: quiet, move: quiet };
    };
  };
  return { run, notes, executor, runner, use, touch };
}

test('an action returns what it has done and a new look at the screen', async () => {
  const { use, run } = start();
  await use('ax_tree');
  expect(await use('type', { ref: 1, text: 'Mina' })).toMatchObject({
    ok: true,
    result: {
      done: '"Mina"(4자)를 입력했다. 요청한 글과 다르면 고친다.',
      observation: { app: 'Notes', elements: [{ name: 'Next' }, { name: 'Name', value: 'Mina' }] },
    },
  });
  expect(await use('screenshot')).toMatchObject({
    result: { done: '허락 밖 앱·바탕화면은 회색으로 가렸다.', display_id: 1 },
  });
  expect(run.desktop.inputs).toHaveLength(2);
});

test('an action that closes its window succeeds', async () => {
  const close = { ...button, title: 'Cancel', onPress: () => void notes.windows.pop() };
  const { use, notes } = start([close]);
  await use('ax_tree');
  const { result } = (await use('click', { ref: 0 })) as { result: Record<string, unknown> };
  expect(result).toEqual({ done: expect.stringMatching(/^"Cancel"을\(를\) 눌렀다\.\nNotes 창이 닫혔다/) });
});

test('an action that has failed twice in a row for the same reason is refused until the next turn', async () => {
  const { use, run, notes } = start();
  await use('ax_tree');
  const fail = async () => {
    run.desktop.bringToFront(run.desktop.addApp({ id: 'chat.app' }).pid);
    return await use('key', { keys: 'x' });
  };
  const rule = (name: string) => ({ ok: false, error: { code: 'blocked', rule: name } });
  expect(await fail()).toMatchObject(rule('not_front'));
  run.desktop.bringToFront(notes.pid);
  expect(await use('key', { keys: 'x' })).toMatchObject({ ok: true });
  expect(await fail()).toMatchObject(rule('not_front'));
  const second = await fail();
  expect(second).toMatchObject({ error: { message: expect.stringContaining('2번째 실패했다') } });
  run.desktop.bringToFront(notes.pid);
  expect(await use('key', { keys: 'X ' })).toMatchObject(rule('repeated_failure'));
  expect(await use('key', { keys: 'y' })).toMatchObject({ ok: true });
  expect(run.desktop.inputs).toHaveLength(2);

  run.access.grant('next', [notes], 'once');
  await use('ax_tree', {}, 'next');
  expect(await use('key', { keys: 'x' }, 'next')).toMatchObject({ ok: true });
});

test('after the user has used the computer, the next action only reads the screen again', async () => {
  const { use, run, touch } = start();
  await use('ax_tree');
  vi.advanceTimersByTime(1000);
  touch();
  const started = performance.now();
  const answer = await use('click', { ref: 0 });
  expect(answer).toMatchObject({
    ok: true,
    result: {
      done: expect.stringMatching(/^사용자가 끼어들어 이 행동은 실행하지 않았거나/),
      observation: { app: 'Notes' },
      user_intervened: true,
      input_interrupted: true,
    },
  });
  // The run continues after three seconds without input, and the notice is shown for a moment.
  expect(performance.now() - started).toBeGreaterThanOrEqual(3700);
  expect(run.session.state).not.toHaveProperty('recheck');
  expect(run.desktop.inputs).toEqual([]);
  expect(await use('click', { ref: 0 })).toMatchObject({ result: { done: '"Next"을(를) 눌렀다.' } });
});

test('a sign-in by the user does not count as an intervention in the next action', async () => {
  const { use, run } = start();
  setTimeout(() => run.session.resume(), 5000);
  expect(await use('request_login', { app: 'Notes' })).toMatchObject({ result: { login: 'confirmed' } });
  expect(await use('click', { ref: 0 })).toMatchObject({ result: { done: '"Next"을(를) 눌렀다.' } });
});

test('if the user interrupts typing, the result says how many characters were typed', async () => {
  const { use, run, touch } = start();
  await use('ax_tree');
  run.desktop.focus(field);
  vi.advanceTimersByTime(1000);
  run.desktop.onInput = touch;
  expect(await use('type', { text: 'x'.repeat(60) })).toMatchObject({
    result: { done: expect.stringContaining('앞 24자까지만'), input_interrupted: true },
  });
  expect(run.desktop.inputs).toHaveLength(1);
});

test('an input waits if the user pauses the run right before it', async () => {
  const { use, run } = start();
  await use('ax_tree');
  let reads = 0;
  run.desktop.onCommand = (name) => {
    // The last command before the text is typed.
    if (name !== 'focus' || ++reads !== 4) return;
    run.session.hold();
    setTimeout(() => run.session.resume(), 60_000);
  };
  expect(await use('type', { text: 'Mina' })).toMatchObject({ ok: true, result: { user_intervened: true } });
  expect([reads, run.desktop.inputs]).toEqual([4, []]);
});

test('typing stops when the turn ends', async () => {
  const { use, run } = start();
  await use('ax_tree');
  run.desktop.onInput = () => run.endTurn();
  await expect(use('type', { text: 'x'.repeat(60) })).rejects.toThrow('run_stopped');
  expect(run.desktop.inputs).toHaveLength(1);
});

test('a permission holds for one action only, even if that has failed', async () => {
  const { use, run, notes } = start([{ ...button, title: 'Delete' }]);
  await use('ax_tree');
  run.answer = () => {
    // Another element has replaced it in the meantime.
    for (const window of notes.windows) window.elements = [field];
    return 'allow';
  };
  expect(await use('click', { ref: 0 })).toMatchObject({ error: { code: 'stale_ref' } });
  for (const window of notes.windows) window.elements = [{ ...button, title: 'Delete' }];
  run.answer = () => 'deny';
  await use('ax_tree');
  expect(await use('click', { ref: 0 })).toMatchObject({ error: { code: 'approval_denied' } });
  expect(run.desktop.inputs).toEqual([]);
});

test('the result of a call contains what the user has allowed during it, not during others', async () => {
  const { use, run, notes } = start([{ ...button, title: 'Delete' }]);
  const approvals = [{ kind: 'write', target: 'Delete', decision: 'once' }];
  await use('ax_tree');
  expect(await use('click', { ref: 0 })).toMatchObject({ ok: true, result: { approvals } });
  run.answer = () => {
    for (const window of notes.windows) window.elements = [field];
    return 'allow';
  };
  expect(await use('click', { ref: 0 })).toMatchObject({ ok: false });
  expect(await use('ax_tree')).toEqual({ ok: true, result: { observation: expect.anything() } });
});

test('the end of a turn does not affect another one', async () => {
  const { use, executor } = start();
  await use('ax_tree');
  executor.reset('other');
  expect(await use('click', { ref: 0 })).toMatchObject({ ok: true });
  executor.reset('turn');
  expect(await use('click', { ref: 0 })).toMatchObject({ error: { rule: 'no_target' } });
});

test('two simultaneous turns use the desktop one after the other', async () => {
  const { run, runner, notes } = start();
  const mail = run.desktop.addApp({ id: 'mail.app', name: 'Mail' });
  run.access.grant('other', [mail], 'once');
  const write = async (turnId: string, app: string) => {
    await runner.run(run.call(turnId), 'computer_ax_tree', { app });
    return await runner.run(run.call(turnId), 'computer_type', { text: 'x'.repeat(60) });
  };
  const answers = await withoutWaiting(Promise.all([write('turn', 'Notes'), write('other', 'Mail')]));
  expect(answers).toMatchObject([{ ok: true }, { ok: true }]);
  const { pid } = notes;
  expect(run.desktop.inputs.map((input) => input.pid)).toEqual([pid, pid, pid, mail.pid, mail.pid, mail.pid]);
});

test.each([
  [10, 5000],
  [0.5, 500],
  [-1, 0],
  ['soon', 0],
])('with wait_seconds %s a look takes %i ms', async (wait_seconds, expected) => {
  const { use } = start();
  const started = performance.now();
  await use('ax_tree', { wait_seconds });
  expect(performance.now() - started).toBe(expected);
});

test('the agent is told to look again if the helper program does not know an element any more', async () => {
  const { use, run } = start();
  await use('ax_tree');
  const press = vi.spyOn(await run.context.driver(), 'press');
  press.mockRejectedValue(new HelperError('stale_element', 'gone'));
  expect(await use('click', { ref: 0 })).toMatchObject({ ok: false, error: { code: 'stale_ref' } });
});

test('an unknown tool is refused', async () => {
  const { use } = start();
  expect(await use('fly')).toMatchObject({ error: { code: 'invalid_input' } });
});
