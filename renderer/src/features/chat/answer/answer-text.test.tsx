// @vitest-environment jsdom
import '#renderer/shared/testing/clean-dom.ts';
import { render, screen } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import { expect, test, vi } from 'vitest';
import { QueryProvider } from '#renderer/shared/account/query-client.tsx';
import { PopoverLayer } from '#renderer/shared/components/popover/popover-layer.tsx';
import { openTestPage } from '#renderer/shared/testing/open-test-page.ts';
import { asMarkdown } from '#service/answers/answer-text.ts';
import type { Citation } from '#shared/service-api/conversations.ts';
import { AnswerLinksContext } from './answer-context.ts';
import { AnswerText } from './answer-text.tsx';

const cite = (ref_id: string, more: Partial<Citation> = {}): Citation => ({
  ref_id,
  chunk_id: ref_id,
  document_id: 1,
  filename: 'Lease.txt',
  page_number: 1,
  highlight_strategy: 'text_range',
  highlight_quotes: [],
  highlight_regions: [],
  ...more,
});

test("the line can't break between a word and the number of its source", async () => {
  await openTestPage();
  const content = '- Six months. [1](cite:a)';
  const { container } = render(<AnswerText content={content} isGrowing={false} />);
  expect(container.querySelector('li')?.textContent).toBe('Six months.\u00a01');
});

test('each part of an answer shows on demand what it rests on, and what a check could not confirm', async () => {
  await openTestPage('en');
  const asked = vi.fn(async (url: string) => {
    const text = url.includes('/evidence/b?') ? 'Rent: £800.' : 'Six months.';
    const text_ranges = [{ start_byte: 0, end_byte: new TextEncoder().encode(text).length - 1 }];
    const cited = { first: 3, last: 3 };
    const excerpt = { kind: 'text', format: 'plain', text, text_ranges, first: 3, total: 9, cited };
    return Response.json({ citation: cite('a'), filename: 'Lease.txt', excerpt });
  });
  vi.stubGlobal('fetch', asked);
  const onRefButtonClick = vi.fn();
  const citations = [cite('a'), cite('b', { needs_check: true }), cite('c')];
  const content =
    '# End\nSix months. [1](cite:a)\n\n# Rent\nIt is £800. [2](cite:b), [3](cite:c)\n\n# Else\nNothing.';
  render(
    <QueryProvider>
      <AnswerLinksContext
        value={{ conversationId: '7', citations, onRefButtonClick, onExternalLinkClick: () => {} }}
      >
        <AnswerText content={content} isGrowing={false} />
      </AnswerLinksContext>
    </QueryProvider>,
  );
  const parts = screen
    .getAllByRole('button', { name: /^View evidence/ })
    .map(({ parentElement }) => parentElement);
  expect(parts.map((part) => part?.textContent)).toEqual([
    'View evidence · 1',
    'View evidence · 2Further checking needed',
  ]);
  expect(asked).not.toHaveBeenCalled();

  // Neighbouring numbers are one mark, which leads to the list of their passages.
  await userEvent.click(screen.getByRole('link', { name: 'Sources 2, 3' }));
  expect((await screen.findByText('Rent: £800')).tagName).toBe('MARK');
  expect(screen.getByText(/^Source 2: Lease.txt · Line 3/)).toBeTruthy();
  expect(onRefButtonClick).not.toHaveBeenCalled();
  await userEvent.click(screen.getAllByRole('button', { name: 'Open the source' })[0] as HTMLElement);
  expect(onRefButtonClick).toHaveBeenCalledExactlyOnceWith(citations[1], '2');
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
