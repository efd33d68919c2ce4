// @vitest-environment jsdom
import { render, screen } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import { toast } from 'sonner';
import { expect, test, vi } from 'vitest';
import { activePanelAtom } from '#renderer/features/panels/panels.ts';
import { pageStore } from '#renderer/shared/page-store.ts';
import { openTestPage } from '#renderer/shared/testing/open-test-page.ts';
import type { Artifact } from '#shared/service-api/artifacts.ts';
import { setKnownMessages } from '../conversations/conversation-api.ts';
import { ArtifactCard } from './artifact-card.tsx';
import { ArtifactCards } from './artifact-cards.tsx';

const version = (version_number: number): Artifact => ({
  artifact_id: 10 + version_number,
  root_artifact_id: 11,
  version_number,
  filename: 'Prices.xlsx',
  kind: 'xlsx',
  size_bytes: 1,
  download_url: `/files/${version_number}`,
});

test('the card of a changed file leads to the version before', async () => {
  await openTestPage('en');
  const earlier = [version(1), { ...version(2), root_artifact_id: 99 }, version(2)];
  setKnownMessages('1', [{ role: 'assistant', content: '', artifacts: earlier }]);
  const { rerender } = render(<ArtifactCard artifact={version(3)} conversationId="1" />);
  const person = userEvent.setup();
  await person.click(screen.getByRole('button', { name: 'View previous version' }));
  expect(pageStore.get(activePanelAtom)).toMatchObject({ rootArtifactId: '11', versionNumber: 2 });

  const complain = vi.spyOn(toast, 'error');
  rerender(<ArtifactCard artifact={version(5)} conversationId="1" />);
  await person.click(screen.getByRole('button', { name: 'View previous version' }));
  expect(complain).toHaveBeenCalledWith("The previous version's card is not in this conversation.");

  rerender(<ArtifactCard artifact={version(1)} conversationId="1" />);
  expect(screen.queryByRole('button', { name: 'View previous version' })).toBeNull();
});

test('a draft of a presentation says so, and so does its preview', async () => {
  await openTestPage('en');
  const draft = { ...version(2), filename: 'Launch.pptx', kind: 'pptx', design: 'Plain' } as const;
  render(<ArtifactCard artifact={draft} conversationId="1" />);
  await userEvent.setup().click(screen.getByText('Presentation draft · Revision 2 · Design: Plain'));
  expect(pageStore.get(activePanelAtom)).toMatchObject({ isDraft: true });
  screen.getByRole('button', { name: 'Download PPTX' });
});

test('several files are counted, and a workbook says how its pages lie', async () => {
  await openTestPage('en');
  const files = [{ ...version(1), orientation: 'landscape' } as const, { ...version(1), artifact_id: 20 }];
  render(<ArtifactCards artifacts={files} conversationId="1" />);
  screen.getByText('2 downloads');
  screen.getByText(/ · Landscape$/);
});
