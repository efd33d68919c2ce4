import { afterAll, beforeAll, beforeEach, describe, expect, test } from 'vitest';
import { headlessScreen } from '#chromium-shell/browser/headless-screen.ts';
import { hasDesktopPrograms } from '#scripts/lib/test-programs.ts';
import type { ComputerDriver } from '../driver/computer-driver.ts';
import { LinuxDesktop } from '../platform/linux/testing/linux-desktop.ts';
import { until } from '../platform/testing/edited-document.ts';
import { SimulatedRun } from '../testing/simulated-run.ts';
import { createScreenExecutor } from './create-screen-executor.ts';
import { createScreenToolRunner, type ScreenToolRunner } from './tool-runner.ts';

type Act = [tool: string, input: Record<string, unknown>];

describe.skipIf(!hasDesktopPrograms())('in an application that draws its controls itself', () => {
  let desktop: LinuxDesktop;
  let driver: ComputerDriver;
  let app: ReturnType<LinuxDesktop['installDrawnApp']>;
  let run: SimulatedRun;
  let runner: ScreenToolRunner;

  beforeAll(async () => {
    desktop = await LinuxDesktop.start();
    driver = desktop.connectHelper().driver;
    app = desktop.installDrawnApp();
    await driver.launch(app.id);
    await until(async () => {
      const picture = { displayId: 1, include: [app.id], width: 720, height: 450, ocr: true };
      return (await driver.capture(picture)).ocr?.some(({ text }) => text === 'Next');
    }, 'the application to draw itself');
  });
  afterAll(() => desktop?.stop());

  beforeEach(async () => {
    run = new SimulatedRun({ platform: 'windows', driver });
    const display = { id: 1, bounds: headlessScreen, workArea: headlessScreen };
    run.context.displays = {
      all: () => [display],
      primary: () => display,
      matching: () => display,
      nearest: () => display,
    };
    run.access.grant('turn', [{ id: app.id, name: 'Post' }], 'once');
    runner = createScreenToolRunner({ exe: createScreenExecutor(run.context), session: run.session });
    await runner.run(run.call(), 'computer_ax_tree', { app: 'Post' });
  });

  /** A point in its window, as the agent names it. */
  async function at(x: number, y: number): Promise<{ x: number; y: number }> {
    const [left = 0, top = 0] = (await driver.windows()).find(({ owner }) => owner === app.id)?.box ?? [];
    return {
      x: ((left + x) / headlessScreen.width) * 1000,
      y: ((top + y) / headlessScreen.height) * 1000,
    };
  }

  const rows = ['Next', 'Send', 'Delete', 'Show weather', 'the bin'];
  const click = async (name: string): Promise<Act> => ['click', await at(130, 42 + rows.indexOf(name) * 64)];

  test.each<[string, () => Act | Promise<Act>, string[], string]>([
    ['a click on "Next"', () => click('Next'), [], 'pressed Next'],
    ['a click on "Send"', () => click('Send'), ['Send'], 'pressed Send'],
    ['a click on "Delete"', () => click('Delete'), ['Delete'], 'pressed Delete'],
    ['a click on a picture', () => click('the bin'), ['computerUse:overlay.unnamed'], 'pressed the bin'],
    ['a click on what turns into "Pay now"', () => click('Show weather'), ['Pay now'], 'pressed Pay now'],
    ['a key that deletes', () => ['key', { keys: '#' }], ['#'], 'deleted the message'],
    [
      'the same key as a text',
      () => ['type', { text: '#' }],
      ['computerUse:action.type · "#"'],
      'deleted the message',
    ],
    ['Return', () => ['key', { keys: 'Return' }], ['Return'], 'sent '],
  ] as const)(
    'the user is asked before %s, unless it is known to be harmless',
    async (_, act, asked, done) => {
      const [tool, input] = await act();
      const before = app.done();
      run.answer = () => 'deny';
      const use = () => runner.run(run.call(), `computer_${tool}`, input);
      expect((await use()).ok).toBe(asked.length === 0);
      expect(run.questions.map((question) => 'label' in question && question.label)).toEqual(asked);
      if (asked.length > 0) {
        expect(app.done()).toEqual(before);
        run.answer = () => 'allow';
        expect((await use()).ok).toBe(true);
      }
      expect(app.done()).toEqual([...before, done]);
      run.endTurn();
    },
  );
});
