// @vitest-environment jsdom
import { act, cleanup, fireEvent, render, screen, waitFor, within } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { QueryProvider, queryClient } from '#renderer/shared/account/query-client.tsx';
import { Toaster } from '#renderer/shared/components/feedback/toaster.tsx';
import { openTestPage } from '#renderer/shared/testing/open-test-page.ts';
import type { Integration } from '#shared/service-api/integrations.ts';
import { IntegrationsSettings } from './integrations-settings.tsx';

/**
 * The record that the cases below vary by spreading: status for an expired one, id for a new one.
 */
const kelbrin: Integration = {
  id: 1,
  provider: 'kelbrin',
  auth_type: 'mcp_oauth',
  status: 'active',
  connected_at: '2025-06-10T09:00:00Z',
  workspace_name: null,
};
const notion: Integration = { ...kelbrin, id: 2, provider: 'notion', auth_type: 'rest_oauth' };

let integrations: Integration[];
/**
 * Replies keyed by method, path and query, such as "GET /integrations". They are functions, since
 * a Response body can be read only once and the list is read many times.
 */
let answers: Record<string, () => Response | Promise<Response>>;

beforeEach(async () => {
  await openTestPage('en');
  integrations = [];
  answers = {};
  // An entry in answers goes before the defaults. Without one, the bare list path gives the
  // current integrations, and other calls get an address to agree at.
  vi.stubGlobal('fetch', async (address: string, { method }: RequestInit) => {
    const { pathname, search } = new URL(address);
    const call = `${method} ${pathname}${search}`;
    if (answers[call]) return answers[call]();
    if (pathname === '/integrations') return Response.json({ integrations });
    return Response.json({ authorization_url: 'https://example.com/agree' });
  });
});

function show() {
  render(
    <QueryProvider>
      <IntegrationsSettings />
      <Toaster />
    </QueryProvider>,
  );
  // The cards are told apart by their order on the page alone, so swapping them in
  // IntegrationsSettings would swap these two names.
  const [kelbrinCard, notionCard] = screen.getAllByRole('article').map((card) => within(card));
  if (!kelbrinCard || !notionCard) throw new Error('A card is missing');
  return { user: userEvent.setup(), kelbrinCard, notionCard };
}

const opened = () => vi.mocked(window.torvan.app.openExternal).mock.calls.flat();
/**
 * Plays the service after the user has agreed: the list changes and is read at once, without
 * waiting for the next two-second turn.
 */
const agree = (changed: Integration[]) => {
  integrations = changed;
  return queryClient.refetchQueries();
};

// Each row gives the list before and after. All of them pass through isNewlyActive: the first has
// no former record, the other two had an expired one, whether or not the id changes.
test.each([
  ['a first connection', [], [kelbrin]],
  ['a new record', [{ ...kelbrin, status: 'expired' }], [{ ...kelbrin, id: 3 }]],
  ['the same record, renewed', [{ ...kelbrin, status: 'expired' }], [kelbrin]],
] as [string, Integration[], Integration[]][])(
  'waiting for Kelbrin ends with %s',
  async (_case, before, after) => {
    integrations = before;
    const { user, kelbrinCard } = show();
    await user.click(
      await kelbrinCard.findByRole('button', { name: before.length > 0 ? 'Reconnect' : 'Connect' }),
    );
    await kelbrinCard.findByText(/^Complete sign-in/);
    expect(opened()).toEqual(['https://example.com/agree']);
    // Reading the unchanged list must not end the waiting, or an expired record would count as the
    // new connection.
    await agree(before);
    expect(kelbrinCard.queryByRole('button', { name: 'Stop waiting' })).not.toBeNull();
    await agree(after);
    await waitFor(() => expect(kelbrinCard.getByRole('status').textContent).toBe('Connected'));
    expect(kelbrinCard.getByRole('button', { name: 'Disconnect' })).not.toBeNull();
  },
);

test('Kelbrin says whether it is offered at all', async () => {
  // A 404 on the connect address is how the service says that it does not offer Kelbrin; other
  // failures lead to the general failure message.
  answers['GET /integrations/kelbrin/mcp/connect'] = () => Response.json({}, { status: 404 });
  const { user, kelbrinCard } = show();
  const connect = kelbrinCard.getByRole<HTMLButtonElement>('button', { name: 'Connect' });
  // The button stays disabled until the list has been read, so a click before that would do
  // nothing.
  await waitFor(() => expect(connect.disabled).toBe(false));
  await user.click(connect);
  await kelbrinCard.findByText(/^Not available yet/);
  expect(opened()).toEqual([]);
});

test('Kelbrin waits for the list, and says when it does not come', async () => {
  const { promise, resolve } = Promise.withResolvers<Response>();
  // Holding the promise open keeps the query without data, which is the state before the list
  // arrives.
  answers['GET /integrations'] = () => promise;
  const { kelbrinCard } = show();
  expect(kelbrinCard.getByRole<HTMLButtonElement>('button', { name: 'Connect' }).disabled).toBe(true);
  resolve(Response.json({}, { status: 500 }));
  await kelbrinCard.findByText(/^Unable to confirm the connection/);
});

test('nothing opens for those who have left the settings', async () => {
  const { promise, resolve } = Promise.withResolvers<Response>();
  answers['GET /integrations/kelbrin/mcp/connect'] = () => promise;
  const { user, kelbrinCard } = show();
  const connect = kelbrinCard.getByRole<HTMLButtonElement>('button', { name: 'Connect' });
  await waitFor(() => expect(connect.disabled).toBe(false));
  await user.click(connect);
  // Unmounting aborts the attempt while its address is still on the way.
  cleanup();
  resolve(Response.json({ authorization_url: 'https://example.com/agree' }));
  // One turn of the timer queue lets the late answer run through connect before the browser calls
  // are counted.
  await new Promise((done) => setTimeout(done));
  expect(opened()).toEqual([]);
});

test('Notion is connected in the browser and disconnected the way it was connected', async () => {
  const { user, notionCard } = show();
  await user.click(notionCard.getByRole('button', { name: 'Connect' }));
  await notionCard.findByText('Complete Notion approval in your browser');
  // Notion counts as connected by the record's presence, so even an expired one ends the waiting
  // and brings the Disconnect button.
  await agree([{ ...notion, status: 'expired' }]);
  await screen.findByText('Notion has been connected');
  const disconnect = 'DELETE /integrations/notion?auth_type=rest_oauth';
  // The refused removal leaves the record in the list, which is why the same button can be clicked
  // a second time below.
  answers[disconnect] = () => Response.json({}, { status: 500 });
  await user.click(notionCard.getByRole('button', { name: 'Disconnect' }));
  await screen.findByText('Failed to disconnect Notion');
  // Only this answer empties the list. The Connect button returns through the reread that follows
  // a successful removal.
  answers[disconnect] = () => {
    integrations = [];
    return Response.json({});
  };
  await user.click(notionCard.getByRole('button', { name: 'Disconnect' }));
  await notionCard.findByRole('button', { name: 'Connect' });
});

test('the list is read while somebody agrees, who may never do it', async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const pass = (milliseconds: number) => act(() => vi.advanceTimersByTimeAsync(milliseconds));
  const { kelbrinCard, notionCard } = show();
  // Lets the first reading of the list finish under the fake clock, so that it is not counted in
  // reads.
  await pass(0);
  let reads = 0;
  answers['GET /integrations'] = () => {
    reads++;
    return Response.json({ integrations });
  };
  // fireEvent acts at once, whereas userEvent waits on timers between its steps, and those stand
  // still under the fake clock.
  fireEvent.click(notionCard.getByRole('button', { name: 'Connect' }));
  await pass(0);
  await pass(119_000);
  expect(notionCard.getByRole('button', { name: 'Connecting' })).not.toBeNull();
  // One reading every 2000 ms gives 59 within 119 seconds, the last of them at 118.
  expect(reads).toBe(59);
  // This brings the wait to 121 seconds, past the Notion limit of 120, and the button offers to
  // connect again.
  await pass(2000);
  expect(notionCard.getByRole('button', { name: 'Connect' })).not.toBeNull();

  fireEvent.click(kelbrinCard.getByRole('button', { name: 'Connect' }));
  await pass(0);
  await pass(959_000);
  expect(kelbrinCard.getByRole('button', { name: 'Stop waiting' })).not.toBeNull();
  // From 959 to 961 seconds the Kelbrin limit of 960 is crossed, and unlike Notion it leaves a
  // message.
  await pass(2000);
  expect(kelbrinCard.getByRole('status').textContent).toBe('Connection timed out. Please connect again.');
  // Counted anew after both waits are over: ten seconds would hold five readings if either card
  // were still polling.
  reads = 0;
  await pass(10_000);
  expect(reads).toBe(0);
});

test('a browser that does not open is no reason to wait', async () => {
  // The call resolves with ok false instead of rejecting, so this also covers the throw in
  // openInBrowser.
  vi.mocked(window.torvan.app.openExternal).mockResolvedValue({ ok: false, error: 'no browser' });
  const { user, notionCard } = show();
  await user.click(notionCard.getByRole('button', { name: 'Connect' }));
  await screen.findByText('Failed to start Notion connection');
  expect(notionCard.getByRole<HTMLButtonElement>('button', { name: 'Connect' }).disabled).toBe(false);
});
