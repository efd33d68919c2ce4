// @vitest-environment jsdom
import { act, render, screen, waitFor } from '@testing-library/react';
import { getDefaultStore } from 'jotai';
import { toast } from 'sonner';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import '../testing/clean-dom.ts';
import { publishTestBridge, type TestBridge } from '../testing/test-bridge.ts';
import {
  configValuesAtom,
  onConfigChanged,
  readConfig,
  startConfigSync,
  writeConfig,
} from './page-config.ts';
import { useConfig } from './use-config.ts';

const KEY = 'notification.documentProcessingComplete';

let emit: TestBridge['emit'];
let stop: () => void;

beforeEach(() => {
  ({ emit } = publishTestBridge());
  getDefaultStore().set(configValuesAtom, {});
  stop = startConfigSync();
});
afterEach(() => stop());

function Interval({ name }: { name: 'sync.pollingIntervalSec' | null }) {
  const [value, setValue] = useConfig(name);
  return (
    <button type="button" onClick={() => setValue(61)}>
      {value ?? 'none'}
    </button>
  );
}

const cached = () => getDefaultStore().get(configValuesAtom);

test('a read fills the cache, except with nothing', async () => {
  vi.mocked(window.torvan.config.get).mockResolvedValueOnce({ ok: true, data: 'always' });
  await readConfig(KEY);
  await readConfig(KEY);
  vi.mocked(window.torvan.config.get).mockResolvedValueOnce({ ok: false, error: 'damaged' });
  await readConfig(KEY);
  expect(cached()).toEqual({ [KEY]: 'always' });
});

test('a change reaches the cache before its listeners, and one that fails does not stop the others', () => {
  const print = vi.spyOn(console, 'error').mockImplementation(() => {});
  const seen: unknown[] = [];
  const removers = [
    onConfigChanged(() => {
      throw new Error('broken');
    }),
    onConfigChanged(({ key }) => void seen.push(cached()[key])),
  ];
  emit('config', 'changed', { key: 'language', value: 'en' });
  for (const remove of removers) remove();
  emit('config', 'changed', { key: 'language', value: null });
  expect(seen).toEqual(['en']);
  expect(cached()).toEqual({ language: null });
  expect(print).toHaveBeenCalledTimes(1);
});

test('the sync runs once, and an outdated stop function leaves a new one alone', () => {
  expect(startConfigSync()).toBe(stop);
  stop();
  const outdated = stop;
  stop = startConfigSync();
  outdated();
  emit('config', 'changed', { key: KEY, value: 'off' });
  expect(cached()).toEqual({ [KEY]: 'off' });
});

test('a screen shows the default until the key has a value, and follows every window', async () => {
  const { rerender } = render(<Interval name="sync.pollingIntervalSec" />);
  const button = screen.getByRole('button');
  expect(button.textContent).toBe('10');

  await act(async () => emit('config', 'changed', { key: 'sync.pollingIntervalSec', value: 60 }));
  expect(button.textContent).toBe('60');

  await act(async () => button.click());
  expect(button.textContent).toBe('61');
  expect(window.torvan.config.set).toHaveBeenCalledExactlyOnceWith('sync.pollingIntervalSec', 61);

  rerender(<Interval name={null} />);
  await act(async () => button.click());
  expect(button.textContent).toBe('none');
  expect(window.torvan.config.set).toHaveBeenCalledTimes(1);
});

test('values that cannot be stored are taken back, and their user hears why', async () => {
  vi.spyOn(toast, 'error');
  vi.mocked(window.torvan.config.get).mockResolvedValue({ ok: true, data: 'off' });
  await readConfig(KEY);
  vi.mocked(window.torvan.config.set).mockResolvedValue({ ok: false, error: 'The disk is full' });
  writeConfig(KEY, 'always');
  writeConfig(KEY, 'unfocused');
  expect(cached()).toEqual({ [KEY]: 'unfocused' });
  await waitFor(() => expect(toast.error).toHaveBeenCalledWith('The disk is full'));
  await waitFor(() => expect(cached()).toEqual({ [KEY]: 'off' }));
});
