// @vitest-environment jsdom
import '#renderer/shared/testing/clean-dom.ts';
import { render, screen } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import i18next from 'i18next';
import { beforeEach, expect, test, vi } from 'vitest';
import { activePanelAtom, clearPanels } from '#renderer/features/panels/panels.ts';
import { md5ToDocumentAtom, pathToMd5Atom, syncablePathsAtom } from '#renderer/features/project/documents.ts';
import { QueryProvider, queryClient } from '#renderer/shared/account/query-client.tsx';
import { pageStore } from '#renderer/shared/page-store.ts';
import { openTestPage } from '#renderer/shared/testing/open-test-page.ts';
import type { Citation } from '#shared/service-api/conversations.ts';
import { EvidenceView } from './evidence-view.tsx';

const citation: Citation = {
  ref_id: 'r',
  chunk_id: 'c',
  document_id: 1,
  filename: 'lease.txt',
  page_number: 1,
  highlight_strategy: 'text_range',
  highlight_quotes: [],
  highlight_regions: [],
};

/** The service has so many lines, and shows those within reach of the last. */
function answerFrom(lines: number) {
  vi.stubGlobal('fetch', async (url: string) => {
    const reach = Number(new URL(url).searchParams.get('reach'));
    const first = Math.max(1, lines - reach);
    const text = Array.from({ length: lines - first + 1 }, (_, i) => `Line ${first + i}`).join('\n');
    const cited = { first: lines, last: lines };
    const excerpt = { kind: 'text', format: 'plain', text, text_ranges: [], first, total: lines, cited };
    return Response.json({ citation, filename: 'lease.txt', excerpt });
  });
}

beforeEach(async () => {
  await openTestPage();
  queryClient.clear();
  clearPanels();
  pageStore.set(syncablePathsAtom, new Set(['lease.txt']));
  pageStore.set(pathToMd5Atom, new Map());
  pageStore.set(md5ToDocumentAtom, new Map());
});

const show = (more: Partial<Citation> = {}) =>
  render(<EvidenceView conversationId="7" citation={{ ...citation, ...more }} number="2" pane="main" />, {
    wrapper: QueryProvider,
  });
const button = (name: string) => screen.findByRole('button', { name });

test('more of a long text comes when it is asked for, until all is there', async () => {
  answerFrom(500);
  show();
  await screen.findByText('Line 400');
  expect(screen.queryByText('Line 399')).toBeNull();
  await userEvent.click(await button(i18next.t('viewers:evidencePanel.more')));
  await screen.findByText('Line 1');
  expect(screen.queryByRole('button', { name: i18next.t('viewers:evidencePanel.more') })).toBeNull();
});

test('where a service keeps no evidence, today’s document is still a click away', async () => {
  vi.stubGlobal('fetch', async () => Response.json({ detail: 'Not found' }, { status: 404 }));
  show();
  await screen.findByText(i18next.t('chat:blockEvidence.unavailable'));
  await userEvent.click(await button(i18next.t('chat:blockEvidence.openSource')));
  expect(pageStore.get(activePanelAtom)).toMatchObject({ type: 'file', filePath: 'lease.txt' });
});

test('what could not be loaded can be tried again', async () => {
  vi.stubGlobal('fetch', async () => Response.json({}, { status: 403 }));
  show();
  await screen.findByText(i18next.t('viewers:evidencePanel.loadFailed'));
  answerFrom(3);
  await userEvent.click(await button(i18next.t('common:retry')));
  await screen.findByText('Line 3');
  screen.getByText(i18next.t('viewers:evidencePanel.sourceChanged'));
});

test('a cited page of a PDF is shown as a picture, and what was read on it as text', async () => {
  URL.createObjectURL = () => 'blob:page';
  URL.revokeObjectURL = () => {};
  const cited = { first: 1, last: 1 };
  const statements = [{ text: 'Six months.', is_heading: false }];
  const pages = [
    { page_number: 2, image_url: '/pages/2', regions: [{ x: 0, y: 0.5, width: 1, height: 0.1 }] },
  ];
  vi.stubGlobal('fetch', async (url: string) => {
    if (url.endsWith('/pages/2')) return new Response('picture');
    const excerpt = { kind: 'page', statements, first: 1, total: 1, cited };
    const isAsked = new URL(url).searchParams.get('pages') === 'true';
    return Response.json({ citation, filename: 'lease.pdf', excerpt, ...(isAsked && { pages }) });
  });
  const { container } = show({ highlight_strategy: 'page_text' });
  const name = i18next.t('chat:blockEvidence.pageImage', { page: 2 });
  expect((await screen.findByRole<HTMLImageElement>('img', { name })).src).toBe('blob:page');
  expect(container.querySelectorAll('mark')).toHaveLength(1);
  expect(screen.queryByText('Six months.')).toBeNull();
  await userEvent.click(screen.getByRole('radio', { name: i18next.t('chat:blockEvidence.readingView') }));
  await screen.findByText('Six months.');
});
