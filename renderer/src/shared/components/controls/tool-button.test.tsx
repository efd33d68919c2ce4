// @vitest-environment jsdom
import { setTimeout as pause } from 'node:timers/promises';
import { fireEvent, render, screen } from '@testing-library/react';
import { Toolbar } from 'radix-ui';
import { expect, test } from 'vitest';
import '../../testing/clean-dom.ts';
import { ToolButton, ToolSelect } from './tool-button.tsx';

test('the keys lead round the tools, and what one of them opens keeps the focus', async () => {
  const options = ['Paragraph', 'Heading'].map((value) => ({ label: value, value }));
  render(
    <Toolbar.Root>
      <ToolSelect ariaLabel="Kind" options={options} value="Heading" onChange={() => {}} />
      <ToolButton label="Bold" icon={null} disabled />
      <ToolButton label="Link" icon={null} />
    </Toolbar.Root>,
  );
  const press = (key: string) => fireEvent.keyDown(document.activeElement as Element, { key });
  const [kind, link] = ['Kind', 'Link'].map((name) => screen.getByRole('button', { name }));
  kind?.focus();
  for (const [key, tool] of [
    ['ArrowRight', link],
    ['ArrowRight', kind],
    ['ArrowLeft', link],
    ['Home', kind],
    ['End', link],
  ] as const) {
    press(key);
    expect(document.activeElement).toBe(tool);
  }
  press('Home');
  press('ArrowDown');
  await pause(10);
  expect(document.activeElement).toBe(screen.getByRole('option', { selected: true }));
});
