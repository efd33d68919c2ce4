// @vitest-environment jsdom
import { act, cleanup, render, screen, waitFor } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { openSettings } from '#renderer/features/layout/is-settings-open.ts';
import { QueryProvider } from '#renderer/shared/account/query-client.tsx';
import { Toaster } from '#renderer/shared/components/feedback/toaster.tsx';
import { buildSettings } from '#renderer/shared/config/build-settings.ts';
import { installDismissableLayerListeners } from '#renderer/shared/layers/layer-listeners.ts';
import { openTestPage } from '#renderer/shared/testing/open-test-page.ts';
import type { User } from '#shared/service-api/accounts.ts';
import { GOOGLE_ONLY_ACCOUNT } from '#shared/service-api/google-only-account.ts';
import { SettingsModal } from './settings-modal.tsx';

const user: User = { id: 1, username: 'Mina', email: 'mina@example.com', is_email_verified: true };
/**
 * Current and latest are the same here, so the tests start without an update; those about updates
 * spread over this.
 */
const version = { currentVersion: '1.0.0', latestVersion: '1.0.0', updateAvailable: false };

/**
 * Replies keyed by method and path, such as "GET /users/me", with the query left out of the key.
 */
let answers: Record<string, Response>;

beforeEach(async () => {
  await openTestPage('en');
  answers = {
    'GET /users/me': Response.json(user),
    'GET /users/me/instructions': Response.json({ text: '' }),
  };
  // Each call gets a clone, because a body can be read only once and the same entry may be asked
  // for again. A call without an entry gets undefined instead of a Response, so a test must list
  // what it needs.
  vi.stubGlobal('fetch', async (address: string, { method }: RequestInit) =>
    answers[`${method} ${new URL(address).pathname}`]?.clone(),
  );
  vi.mocked(window.torvan.updater.checkForUpdates).mockResolvedValue({ ok: true, data: version });
  // The modal draws by a shared flag, which is set before each test renders it.
  openSettings();
});

/**
 * The asynchronous act lets the first effects and their promises settle. Waiting for the name then
 * makes sure that the account has been loaded before a test begins to click.
 */
async function show() {
  await act(async () =>
    render(
      <QueryProvider>
        <SettingsModal />
        <Toaster />
      </QueryProvider>,
    ),
  );
  await screen.findByText('Mina');
  return userEvent.setup();
}

test('a new version is shown without a word, and offered on request', async () => {
  const { checkForUpdates, checkAndShowUpdateIfNeeded } = window.torvan.updater;
  // Both fields matter: the row shows its note, and the button opens the prompt, only when
  // updateAvailable is true and latestVersion is not empty.
  const data = { ...version, latestVersion: '2.0.0', updateAvailable: true };
  vi.mocked(checkForUpdates).mockResolvedValue({ ok: true, data });
  const person = await show();
  await screen.findByText('v2.0.0 available');
  // The check on mount stores its result but gets no tellOutcome, so the note appears while the
  // prompt stays shut.
  expect(checkAndShowUpdateIfNeeded).not.toHaveBeenCalled();
  await person.click(screen.getByRole('button', { name: 'Update' }));
  expect(checkAndShowUpdateIfNeeded).toHaveBeenCalledWith({ ignoreVersionCheck: true });
});

test('a feed that cannot be read is spoken of only on request', async () => {
  // The call itself succeeds and the trouble sits inside the data, which is the one kind of
  // failure that the first check keeps to itself.
  const data = { ...version, latestVersion: '', error: 'no feed' };
  vi.mocked(window.torvan.updater.checkForUpdates).mockResolvedValue({ ok: true, data });
  const person = await show();
  const check = await screen.findByRole('button', { name: 'Check for Updates' });
  expect(screen.queryByText(/^Could not check/)).toBeNull();
  // updateAvailable is false here, yet the error keeps the badge away: not knowing is not the same
  // as being up to date.
  expect(screen.queryByText('Latest version')).toBeNull();
  await person.click(check);
  await screen.findByText(/^Could not check/);
});

test('when people want to hear of ready documents is stored at once', async () => {
  const person = await show();
  await person.click(screen.getByRole('button', { name: 'Document processing notifications' }));
  await person.click(screen.getByRole('option', { name: 'Off' }));
  // There is no save button for this; picking an option writes the config at once.
  expect(window.torvan.config.set).toHaveBeenCalledWith('notification.documentProcessingComplete', 'off');
});

test('who wants to hear of answers sees at once what that looks like', async () => {
  const person = await show();
  await person.click(screen.getByRole('tab', { name: 'Notifications' }));
  const choice = screen.getByRole('switch', { name: 'Answer notifications' });
  // The switch starts on, so the first click turns it off and must bring no sample. The second
  // turns it on and brings exactly one.
  await person.click(choice);
  expect(window.torvan.config.set).toHaveBeenLastCalledWith('notification.answerComplete', false);
  expect(window.torvan.app.showNotification).not.toHaveBeenCalled();
  await person.click(choice);
  expect(window.torvan.config.set).toHaveBeenLastCalledWith('notification.answerComplete', true);
  expect(window.torvan.app.showNotification).toHaveBeenCalledOnce();
});

test('who does not want to hear of waiting questions says so', async () => {
  const person = await show();
  await person.click(screen.getByRole('tab', { name: 'Notifications' }));
  await person.click(screen.getByRole('switch', { name: 'Approval and sign-in requests' }));
  expect(window.torvan.config.set).toHaveBeenLastCalledWith('notification.approval', false);
});

test("a company's own updates are spoken of where it runs the service", async () => {
  await show();
  expect(screen.queryByText('App updates')).toBeNull();
  // Takes the first page away, so that the second one is rendered with the origin in place and no
  // doubled elements get in the way of the queries.
  cleanup();
  const origin = 'https://torvan.customer.example';
  // The origin is read through a getter, which is why the spy replaces the getter and not a value.
  vi.spyOn(buildSettings, 'onPremisesUpdateOrigin', 'get').mockReturnValue(origin);
  // Lets the same click cover the failure as well: the button is there, and a browser that does
  // not open is reported.
  vi.mocked(window.torvan.app.openExternal).mockResolvedValue({ ok: false, error: 'no browser' });
  const person = await show();
  await person.click(screen.getByRole('button', { name: 'Open download page' }));
  await screen.findByText(/^Could not open the app download page/);
});

test('instructions that were typed outlast the settings, until they are saved', async () => {
  const person = await show();
  const openTab = () => person.click(screen.getByRole('tab', { name: 'Agent' }));
  await openTab();
  const field = () => screen.getByRole<HTMLTextAreaElement>('textbox', { name: 'Torvan instructions' });
  // Nothing has been typed yet, so there is nothing to save.
  expect(screen.getByRole('button', { name: 'Save' })).toHaveProperty('disabled', true);
  await person.type(field(), 'Answer briefly');
  // Back closes the settings and openSettings shows them again within the same render. The text is
  // neither saved nor sent in between, so it must come from a draft that outlives the tab.
  await person.click(screen.getByRole('button', { name: 'Back' }));
  act(openSettings);
  await openTab();
  expect(field().value).toBe('Answer briefly');

  // The first attempt to save fails. The toast must appear and the typed text must stay, so that
  // it can be sent again.
  answers['PUT /users/me/instructions'] = Response.json({}, { status: 500 });
  await person.click(screen.getByRole('button', { name: 'Save' }));
  await screen.findByText(/service/i, { selector: '[data-sonner-toast] *' });
  expect(field().value).toBe('Answer briefly');
  // The service may answer with a remark beside the text, and the tab shows it after saving.
  const saved = { text: 'Answer briefly', remark: 'Understood here: short answers.' };
  answers['PUT /users/me/instructions'] = Response.json(saved);
  await person.click(screen.getByRole('button', { name: 'Save' }));
  await screen.findByText('Understood here: short answers.');
  await screen.findByText(/^Torvan instructions saved/);
});

test('a service that keeps no instructions is asked for none', async () => {
  // A 404 stands for a service without this feature, and the whole tab goes away instead of
  // showing an error. The check waits, since the answer may come after the first drawing.
  answers['GET /users/me/instructions'] = Response.json({}, { status: 404 });
  await show();
  await waitFor(() => expect(screen.queryByRole('tab', { name: 'Agent' })).toBeNull());
});

test('licences that cannot be shown are not passed over in silence', async () => {
  // Resolves with ok false and does not reject; Licences treats both alike.
  vi.mocked(window.torvan.app.openThirdPartyNotices).mockResolvedValue({ ok: false, error: 'gone' });
  const person = await show();
  await person.click(screen.getByRole('button', { name: 'View' }));
  await screen.findByText('Could not open the open source license notices.');
});

test('Escape leaves the name as it was, and only then the settings', async () => {
  // Installing returns the function that takes the listeners away again, which is handed on to run
  // when this test ends.
  onTestFinished(installDismissableLayerListeners());
  const person = await show();
  await person.click(screen.getByRole('button', { name: 'Edit' }));
  // The first Escape must end only the editing of the name. Had it reached the dialog too, the
  // second one would have nothing left to close.
  await person.keyboard('x{Escape}');
  expect(screen.queryByRole('textbox')).toBeNull();
  await person.keyboard('{Escape}');
  expect(screen.queryByRole('dialog')).toBeNull();
});

test('a name that could not be saved is not lost', async () => {
  answers['PATCH /users/me'] = Response.json({}, { status: 500 });
  const person = await show();
  await person.click(screen.getByRole('button', { name: 'Edit' }));
  const name = screen.getByRole<HTMLInputElement>('textbox', { name: 'Name' });
  await person.clear(name);
  // An empty name cannot be saved.
  expect(screen.getByRole('button', { name: 'Save' })).toHaveProperty('disabled', true);
  // The spaces around the name are deliberate: after the failure the field must hold exactly what
  // was typed, not a trimmed form. Enter saves just as the button does.
  await person.type(name, ' Mina Park {Enter}');
  await screen.findByText('Failed to change name');
  expect(name.value).toBe(' Mina Park ');
  // The name shown afterwards is the one in this answer, without the spaces, so it cannot be
  // mistaken for the text still in the field.
  answers['PATCH /users/me'] = Response.json({ user: { ...user, username: 'Mina Park' } });
  await person.click(screen.getByRole('button', { name: 'Save' }));
  await screen.findByText('Mina Park');
});

// Each row gives status, body and the expected text. The 400 is told apart by its detail, which
// names an account that signs in with Google alone and so gets its own advice; the 500 gets the
// general failure.
test.each([
  [200, {}, 'Password reset email has been sent'],
  [400, { detail: GOOGLE_ONLY_ACCOUNT }, 'This account uses Google sign-in. Please sign in with Google.'],
  [500, {}, 'Failed to send password reset email'],
])('a new password asked for and answered with %i %o', async (status, body, text) => {
  answers['POST /auth/password/reset-request'] = Response.json(body, { status });
  const person = await show();
  await person.click(screen.getByRole('button', { name: 'Change' }));
  await person.click(screen.getByRole('button', { name: 'Send' }));
  await screen.findByText(text);
});

// The number is how many buttons are expected: owners and admins see the way to the team, members
// do not. queryAllByRole gives an empty list for none, so one check serves all three rows.
test.each([
  ['owner', 1],
  ['admin', 1],
  ['member', 0],
] as const)('the way to the team for its %s', async (my_role, count) => {
  answers['GET /users/me'] = Response.json({ ...user, team_plan: { team_id: 1, my_role } });
  const person = await show();
  expect(screen.queryAllByRole('button', { name: 'Members & Plan' })).toHaveLength(count);
  // Back must close the settings whether or not the team button is there.
  await person.click(screen.getByRole('button', { name: 'Back' }));
  expect(screen.queryByRole('dialog')).toBeNull();
});
