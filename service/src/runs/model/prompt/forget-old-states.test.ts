import { expect, test } from 'vitest';
import type { Prompt } from '../server/types.ts';
import { forgetOldStates } from './forget-old-states.ts';

const step = (toolCallId: string, url: string, input = {}): Prompt => {
  const call = { toolCallId, toolName: 'browser_snapshot' };
  const value = `url: ${url}\n${'x'.repeat(20_000)}`;
  return [
    { role: 'assistant', content: [{ type: 'tool-call', ...call, input }] },
    { role: 'tool', content: [{ type: 'tool-result', ...call, output: { type: 'text', value } }] },
  ];
};

test('of a page that was read often only the latest state stays, with all of its parts', () => {
  const prompt = [
    ...step('old', 'https://shop.example/'),
    ...step('other', 'https://lab.example/'),
    ...step('new', 'https://shop.example/'),
    ...step('rest', 'https://shop.example/', { offset: 20_000 }),
  ];
  forgetOldStates(prompt);
  const lengths = prompt.map(({ content }) => JSON.stringify(content).length > 20_000);
  expect(lengths).toEqual([false, false, false, true, false, true, false, true]);
});

test('pages stay in a short prompt, however large the picture beside the question is', () => {
  const data = { type: 'data', data: new Uint8Array(100_000) } as const;
  const prompt: Prompt = [
    { role: 'user', content: [{ type: 'file', mediaType: 'image/png', data }] },
    ...step('old', 'https://shop.example/'),
    ...step('new', 'https://shop.example/'),
  ];
  forgetOldStates(prompt);
  expect(JSON.stringify(prompt.slice(1))).not.toContain('An earlier state');
});
