// @vitest-environment jsdom
import '#renderer/shared/testing/clean-dom.ts';
import { render, screen } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import { expect, test, vi } from 'vitest';
import { QueryProvider } from '#renderer/shared/account/query-client.tsx';
import { PopoverLayer } from '#renderer/shared/components/popover/popover-layer.tsx';
import { openTestPage } from '#renderer/shared/testing/open-test-page.ts';
import { asMarkdown } from '#service/answers/answer-text.ts';
import { AnswerText } from './answer-text.tsx';

test("the line can't break between a word and the number of its source, only between two numbers", async () => {
  await openTestPage();
  const content = '- Six months. [1](cite:a) [2](cite:b)';
  const { container } = render(<AnswerText content={content} isGrowing={false} />);
  expect(container.querySelector('li')?.textContent).toBe('Six months.\u00a01 2');
});

test('a link shows its real address, and asks the page there only on request', async () => {
  await openTestPage('en');
  const { ogMetadata } = window.torvan;
  const page = { title: 'Savings', publisher: 'Thief', description: null, image: null, url: null };
  vi.mocked(ogMetadata.fetchOgMetadata).mockResolvedValue({ ok: true, data: page });
  const content =
    '[bank.example](https://thief.example/?a "https://bank.example") [mail](mailto:a@b.example)';
  render(
    <QueryProvider>
      <PopoverLayer>
        <AnswerText content={content} isGrowing={false} />
      </PopoverLayer>
    </QueryProvider>,
  );
  const person = userEvent.setup();
  const [link, mail] = screen.getAllByRole('link');
  await person.hover(link as HTMLElement);
  await screen.findByText('https://thief.example/?a');
  expect(link?.title).toBe('');
  expect(ogMetadata.fetchOgMetadata).not.toHaveBeenCalled();
  expect(mail?.title).toBe('mailto:a@b.example');

  // By keyboard, too: the card comes right behind its link.
  await person.unhover(link as HTMLElement);
  await person.tab();
  await person.tab();
  await person.keyboard('{Enter}');
  await screen.findByText('Savings');
  await screen.findByText('Thief');
  expect(vi.mocked(ogMetadata.fetchOgMetadata).mock.calls).toEqual([['https://thief.example/?a']]);
  await person.keyboard('{Escape}');
  expect(document.activeElement).toBe(link);
  expect(screen.queryByText('Savings')).toBeNull();
});

test('special characters in a quotation are shown as they are', () => {
  const quoted = 'See [Annex 1], \\(b\\) and §5/§6: $5 or $6, *not* ~~more~~ <b>than</b> [x](y) | # &amp;';
  const { container } = render(<AnswerText content={`> ${asMarkdown(quoted)}`} isGrowing={false} />);
  expect(container.querySelector('blockquote')?.textContent?.trim()).toBe(quoted);
});
