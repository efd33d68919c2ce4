// @vitest-environment jsdom
import '#renderer/shared/testing/clean-dom.ts';
import { render } from '@testing-library/react';
import { expect, test } from 'vitest';
import { openTestPage } from '#renderer/shared/testing/open-test-page.ts';
import { asMarkdown } from '#service/answers/answer-text.ts';
import { AnswerText } from './answer-text.tsx';

test('the number of a source never begins a line without its word, unless it follows another', async () => {
  await openTestPage();
  const content = '- Six months. [1](cite:a) [2](cite:b)';
  const { container } = render(<AnswerText content={content} isGrowing={false} />);
  expect(container.querySelector('li')?.textContent).toBe('Six months.\u00a01 2');
});

test('a link tells where it leads, whatever its words and its title say', () => {
  const content = '[bank.example](https://thief.example/?a "https://bank.example")';
  const { container } = render(<AnswerText content={content} isGrowing={false} />);
  expect(container.querySelector('a')?.title).toBe('https://thief.example/?a');
});

test('a quotation shows as it is, whatever signs it contains', () => {
  const quoted = 'See [Annex 1], \\(b\\) and §5/§6: $5 or $6, *not* ~~more~~ <b>than</b> [x](y) | # &amp;';
  const { container } = render(<AnswerText content={`> ${asMarkdown(quoted)}`} isGrowing={false} />);
  expect(container.querySelector('blockquote')?.textContent?.trim()).toBe(quoted);
});
