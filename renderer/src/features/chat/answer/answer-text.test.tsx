// @vitest-environment jsdom
import '#renderer/shared/testing/clean-dom.ts';
import { render } from '@testing-library/react';
import { expect, test } from 'vitest';
import { openTestPage } from '#renderer/shared/testing/open-test-page.ts';
import { asMarkdown } from '#service/answers/answer-text.ts';
import { AnswerText } from './answer-text.tsx';

test("the line can't break between a word and the number of its source, only between two numbers", async () => {
  await openTestPage();
  const content = '- Six months. [1](cite:a) [2](cite:b)';
  const { container } = render(<AnswerText content={content} isGrowing={false} />);
  expect(container.querySelector('li')?.textContent).toBe('Six months.\u00a01 2');
});

test('the tooltip of a link is its real address', () => {
  const content = '[bank.example](https://thief.example/?a "https://bank.example")';
  const { container } = render(<AnswerText content={content} isGrowing={false} />);
  expect(container.querySelector('a')?.title).toBe('https://thief.example/?a');
});

test('special characters in a quotation are shown as they are', () => {
  const quoted = 'See [Annex 1], \\(b\\) and §5/§6: $5 or $6, *not* ~~more~~ <b>than</b> [x](y) | # &amp;';
  const { container } = render(<AnswerText content={`> ${asMarkdown(quoted)}`} isGrowing={false} />);
  expect(container.querySelector('blockquote')?.textContent?.trim()).toBe(quoted);
});
