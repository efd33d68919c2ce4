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
