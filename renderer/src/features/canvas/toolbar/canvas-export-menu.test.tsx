// @vitest-environment jsdom
import { render, screen, waitFor } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import { Toolbar } from 'radix-ui';
import { toast } from 'sonner';
import { expect, test, vi } from 'vitest';
import { Toaster } from '#renderer/shared/components/feedback/toaster.tsx';
import { openTestPage } from '#renderer/shared/testing/open-test-page.ts';
import type { DownloadEnd } from '#shared/ipc/namespaces/app.ts';
import type { CanvasViewState } from '../service/contract.ts';
import { CanvasExportMenu } from './canvas-export-menu.tsx';

// Saving succeeds at once with version 2, so the cases differ only in how the download ends.
vi.mock('../open-canvases.ts', () => ({
  openCanvases: () => ({ saveCanvasWithCanonicalContent: async () => ({ ok: true, version: 2 }) }),
}));

// The second value is the message expected at the end, and null means that no success message may
// appear.
test.each<[DownloadEnd, string | null]>([
  ['completed', 'PDF downloaded'],
  ['cancelled', null],
  ['interrupted', 'PDF export failed'],
])('an export whose download is %s shows the result only at the end', async (end, said) => {
  // The toasts live in a store of the library, outside the rendered tree, so those of the previous
  // case could still be there.
  toast.dismiss();
  const bridge = await openTestPage('en');
  render(
    <Toolbar.Root>
      <CanvasExportMenu
        view={{ canvasId: 3, conversationId: '1', title: "Mina's plan" } as CanvasViewState}
      />
      <Toaster />
    </Toolbar.Root>,
  );
  const user = userEvent.setup();
  const trigger = screen.getByRole('button', { name: 'Export' });
  await user.click(trigger);
  await user.click(screen.getByRole('menuitem', { name: 'Export as PDF' }));
  const { downloadUrl } = window.torvan.app;
  await waitFor(() => expect(downloadUrl).toHaveBeenCalled());
  // The end of a download with another address must not finish this export, so the loading message
  // has to be there still.
  bridge.emit('app', 'downloadEnded', 'https://other.example/file', 'completed');
  await screen.findByText('Generating PDF...');
  // The events are matched by address, so the test must send the one that the export really asked
  // for.
  const address = vi.mocked(downloadUrl).mock.calls[0]?.[0] as string;
  // The user may now take any time to choose a folder.
  bridge.emit('app', 'downloadBegun', address);
  // The loading message goes when the download begins, before its result is known.
  await waitFor(() => expect(screen.queryByText('Generating PDF...')).toBeNull());
  bridge.emit('app', 'downloadEnded', address, end);
  if (said) await screen.findByText(said);
  else expect(screen.queryByText('PDF downloaded')).toBeNull();
  // The button stays disabled until the whole run has ended, whatever its result.
  await waitFor(() => expect(trigger).toHaveProperty('disabled', false));
});
