// @vitest-environment jsdom
import { act, cleanup, render, screen, within } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { QueryProvider, queryClient } from '#renderer/shared/account/query-client.tsx';
import { Modal } from '#renderer/shared/components/dialogs/modal.tsx';
import { Toaster } from '#renderer/shared/components/feedback/toaster.tsx';
import { installDismissableLayerListeners } from '#renderer/shared/layers/layer-listeners.ts';
import { openTestPage } from '#renderer/shared/testing/open-test-page.ts';
import type { DatabaseServer } from '#shared/service-api/databases.ts';
import { DatabaseSettings } from './database-settings.tsx';

const accounting: DatabaseServer = {
  id: 'accounting',
  name: 'Accounting',
  state: 'login_required',
  username: null,
  verified_at: null,
  databases: [],
};
const signedIn: DatabaseServer = {
  ...accounting,
  state: 'ready',
  username: 'mina.park',
  verified_at: '2025-06-10T08:31:00Z',
  databases: [{ name: 'ledger', state: 'pending' }],
};
const PASSWORD = 'correct horse';
const ACCOUNT = '/databases/servers/accounting/account';

let servers: DatabaseServer[];
let answers: Record<string, () => Response | Promise<Response>>;
let sent: unknown[];

beforeEach(async () => {
  await openTestPage('en');
  servers = [accounting];
  sent = [];
  answers = { 'GET /databases/servers': () => Response.json({ servers }) };
  vi.stubGlobal('fetch', async (address: string, { method, body }: RequestInit) => {
    if (typeof body === 'string') sent.push(JSON.parse(body));
    const answer = answers[`${method} ${new URL(address).pathname}`];
    if (!answer) throw new TypeError('Failed to fetch');
    return answer();
  });
});

function show() {
  render(
    <QueryProvider>
      <DatabaseSettings />
      <Toaster />
    </QueryProvider>,
  );
  return userEvent.setup();
}

async function openForm(person: ReturnType<typeof userEvent.setup>) {
  await person.click(await screen.findByRole('button', { name: 'Sign in' }));
  return {
    username: screen.getByLabelText('DB ID'),
    password: screen.getByLabelText<HTMLInputElement>('DB password', { selector: 'input' }),
  };
}

const refuse = (status: number, error_code?: string) => () =>
  Response.json({ detail: 'Refused', error_code }, { status });

test.each([
  [refuse(404), 'This server does not support personal database sign-in yet.'],
  [refuse(403, 'databases_disabled'), 'Business databases are disabled.'],
  [refuse(403, 'databases_not_allowed'), 'This account cannot use business databases.'],
  [refuse(401), 'Sign in to Torvan again to view your databases.'],
  [refuse(500), 'Could not load your databases.'],
  [() => Promise.reject(new TypeError('Failed to fetch')), 'Cannot reach the Torvan server.'],
  [() => Response.json({ servers: [] }), 'No business databases are available yet'],
])('%s says %s', async (answer, text) => {
  answers['GET /databases/servers'] = answer;
  show();
  await screen.findByText(text, { exact: false });
});

test('a company that stops offering databases takes away what was listed', async () => {
  const person = show();
  await screen.findByText('Accounting');
  answers['GET /databases/servers'] = refuse(403, 'databases_disabled');
  await act(() => queryClient.refetchQueries());
  await screen.findByText(/^Business databases are disabled/);
  answers['GET /databases/servers'] = () => Response.json({ servers });
  await person.click(screen.getByRole('button', { name: 'Retry' }));
  await screen.findByText('Accounting');
});

test('a wrong password is asked for again, and the right one kept nowhere', async () => {
  const person = show();
  const { username, password } = await openForm(person);
  answers[`PUT ${ACCOUNT}`] = refuse(422, 'database_sign_in_refused');
  await person.keyboard(' mina.park {Enter}');
  expect(sent).toEqual([]);
  await person.type(password, 'wrong{Enter}');
  await screen.findByText(/^The server did not accept/);
  expect(password.value).toBe('');
  expect(document.activeElement).toBe(password);
  expect(username).toHaveProperty('value', ' mina.park ');

  answers[`PUT ${ACCOUNT}`] = () => Response.json(signedIn);
  await person.keyboard(`${PASSWORD}{Enter}`);
  await screen.findByText('ledger');
  expect(sent.at(-1)).toEqual({ username: 'mina.park', password: PASSWORD });
  expect(screen.queryByLabelText('DB ID')).toBeNull();
  const kept = [...queryClient.getQueryCache().getAll(), ...queryClient.getMutationCache().getAll()];
  expect(JSON.stringify(kept.map(({ state }) => state))).not.toContain(PASSWORD);
});

test('an unreachable server leaves what was typed for the next attempt', async () => {
  const person = show();
  const { password } = await openForm(person);
  answers[`PUT ${ACCOUNT}`] = refuse(502, 'database_unreachable');
  await person.keyboard('mina.park');
  await person.click(screen.getByText('Advanced settings'));
  await person.type(screen.getByLabelText('Database name for sign-in'), 'ledger');
  await person.type(password, PASSWORD);
  await person.click(screen.getByRole('button', { name: 'Sign in' }));
  await screen.findByText(/^The database connection could not be verified/);
  expect(password.value).toBe(PASSWORD);
  expect(sent).toEqual([{ username: 'mina.park', password: PASSWORD, initial_database: 'ledger' }]);
});

test('Escape leaves the form, and only then the settings', async () => {
  onTestFinished(installDismissableLayerListeners());
  const close = vi.fn();
  render(
    <QueryProvider>
      <Modal open onOpenChange={close} label="Settings">
        <DatabaseSettings />
      </Modal>
    </QueryProvider>,
  );
  const person = userEvent.setup();
  await openForm(person);
  await person.keyboard('mina{Escape}');
  expect(close).not.toHaveBeenCalled();
  expect(screen.queryByLabelText('DB ID')).toBeNull();
  expect(document.activeElement).toBe(screen.getByRole('button', { name: 'Sign in' }));
  await person.keyboard('{Escape}');
  expect(close).toHaveBeenCalled();
});

test.each([
  [() => Response.json(signedIn), 'You can now ask questions about your business data in chat.'],
  [refuse(422, 'database_sign_in_refused'), /^The server did not accept/],
])('whoever leaves the settings while signing in hears of the outcome', async (answer, text) => {
  const person = show();
  const { promise, resolve } = Promise.withResolvers<Response>();
  const { password } = await openForm(person);
  answers[`PUT ${ACCOUNT}`] = () => promise;
  await person.keyboard('mina.park');
  await person.type(password, `${PASSWORD}{Enter}`);
  await screen.findByText(/^Connecting to server/);
  cleanup();
  render(<Toaster />);
  resolve(answer());
  await screen.findByText(text);
});

test('a connection is checked and given up', async () => {
  servers = [{ ...signedIn, state: 'unavailable', databases: [] }];
  const person = show();
  await person.click(await screen.findByRole('button', { name: 'Check connection' }));
  await screen.findByText(/^Cannot reach the Torvan server/);
  answers['POST /databases/servers/accounting/check'] = () => Response.json(signedIn);
  await person.click(screen.getByRole('button', { name: 'Check connection' }));
  await screen.findByText(/^Server connection and database list checked/);
  await screen.findByText('ledger');
  answers[`DELETE ${ACCOUNT}`] = () => Response.json(accounting);
  await person.click(screen.getByRole('button', { name: 'Disconnect' }));
  await screen.findByText('DB sign-in required');
});

test('a list from before the sign-in does not undo it on view', async () => {
  const person = show();
  const { password } = await openForm(person);
  await person.keyboard('mina.park');
  const { promise: earlierList, resolve } = Promise.withResolvers<Response>();
  answers['GET /databases/servers'] = () => earlierList;
  void queryClient.refetchQueries();
  answers[`PUT ${ACCOUNT}`] = () => Response.json(signedIn);
  await person.type(password, `${PASSWORD}{Enter}`);
  await screen.findByText('ledger');
  await act(async () => resolve(Response.json({ servers: [accounting] })));
  await new Promise((done) => setTimeout(done));
  expect(screen.queryByText('ledger')).not.toBeNull();
});

test('databases are followed until they are prepared', async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  servers = [{ ...signedIn, databases: [{ name: 'ledger', state: 'collecting' }] }];
  show();
  const pass = (milliseconds: number) => act(() => vi.advanceTimersByTimeAsync(milliseconds));
  await pass(0);
  const list = within(screen.getByRole('list', { name: /connected databases/ }));
  expect(list.queryByText('Preparing queries…')).not.toBeNull();
  servers = [{ ...signedIn, databases: [{ name: 'ledger', state: 'ready' }] }];
  await pass(2100);
  expect(list.queryByText('Available')).not.toBeNull();
});
