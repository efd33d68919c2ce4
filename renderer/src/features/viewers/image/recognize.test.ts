import { beforeEach, expect, test, vi } from 'vitest';
import { recognize } from './recognize.ts';

const engine = { setParameters: vi.fn(), recognize: vi.fn(), terminate: vi.fn() };
const createWorker = vi.fn();
// Vitest moves this call to the top of the module. The factory still finds createWorker, because
// the library is imported only while recognize runs.
vi.mock('tesseract.js', () => ({
  default: { createWorker, OEM: { LSTM_ONLY: 1 }, PSM: { SPARSE_TEXT: '11' } },
}));

/**
 * With a height of 4000, a width of 4000 makes exactly the 16,000,000 pixels that are allowed, and
 * 4001 is just over.
 */
const picture = (naturalWidth: number) => ({ naturalWidth, naturalHeight: 4000 }) as HTMLImageElement;
const never = new AbortController().signal;

// The results are set anew for each test, since one of them makes createWorker return a promise
// that is still pending.
beforeEach(() => {
  vi.clearAllMocks();
  createWorker.mockResolvedValue(engine);
  engine.setParameters.mockResolvedValue({});
  const getContext = () => ({ drawImage: vi.fn() });
  vi.stubGlobal('document', { baseURI: 'app://local/workspace.html', createElement: () => ({ getContext }) });
});

test('reads the lines in their order, and ends the engine', async () => {
  const paragraph = (...texts: string[]) => ({ lines: texts.map((text) => ({ text })) });
  const blocks = [{ paragraphs: [paragraph('a', 'b'), paragraph('c')] }, { paragraphs: [paragraph('d')] }];
  engine.recognize.mockResolvedValue({ data: { blocks } });
  const lines = await recognize(picture(4000), never);
  // The lines are nested in paragraphs and blocks, and flattening has to keep the order across
  // both.
  expect(lines.map(({ text }) => text).join('')).toBe('abcd');
  expect(engine.terminate).toHaveBeenCalledTimes(1);
});

test('leaves a picture alone that is too large', async () => {
  await expect(recognize(picture(4001), never)).rejects.toThrow('Image too large');
  // The size is checked before the library is even loaded.
  expect(createWorker).not.toHaveBeenCalled();
});

test('an engine that fails is ended, too', async () => {
  engine.recognize.mockRejectedValue(new Error('broken'));
  await expect(recognize(picture(10), never)).rejects.toThrow('broken');
  expect(engine.terminate).toHaveBeenCalledTimes(1);
});

test('given up while the engine starts, it ends at once and the engine once it is there', async () => {
  const starting = Promise.withResolvers<typeof engine>();
  createWorker.mockReturnValue(starting.promise);
  const giveUp = new AbortController();
  const reading = recognize(picture(10), giveUp.signal);
  // The library is imported first, so createWorker is called a little later. Giving up before that
  // would end the reading without any engine to clean up.
  await expect.poll(() => createWorker).toHaveBeenCalled();
  giveUp.abort(new Error('closed'));
  await expect(reading).rejects.toThrow('closed');
  // An engine that hasn't started can't be ended yet, so the caller is released first and the
  // ending waits for the start.
  expect(engine.terminate).not.toHaveBeenCalled();
  starting.resolve(engine);
  await expect.poll(() => engine.terminate).toHaveBeenCalled();
});
