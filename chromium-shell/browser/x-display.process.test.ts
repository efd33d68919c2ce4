import { expect, onTestFinished, test } from 'vitest';
import { hasDisplayPrograms } from '#scripts/lib/test-programs.ts';
import { Display } from '../testing/display.ts';
import { XDisplay } from './x-display.ts';

test.skipIf(!hasDisplayPrograms())(
  'a display is asked for its own atoms, not for those of another',
  async () => {
    const [first, second] = await Promise.all([connect(), connect()]);
    await first.write(first.root, 'ONLY_HERE', 'CARDINAL', [1]);
    await first.write(first.root, 'ON_BOTH', 'CARDINAL', [2]);
    await second.write(second.root, 'ON_BOTH', 'CARDINAL', [3]);
    await second.write(second.root, 'ONLY_THERE', 'CARDINAL', [4]);
    expect(await second.read(second.root, 'ON_BOTH')).toEqual([3]);
  },
);

async function connect(): Promise<XDisplay> {
  const display = await Display.start();
  onTestFinished(() => display.stop());
  const windows = (await XDisplay.connect(display.name)) as XDisplay;
  onTestFinished(() => windows.close());
  return windows;
}
