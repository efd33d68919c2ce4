import { BrowserWindow } from 'electron';
import { beforeEach, expect, test, vi } from 'vitest';
import { lookUps, serveHostileShop, type Trap, traps } from '../../testing/hostile-shop.ts';
import {
  type BrowserGuestPage,
  openEmbeddedBrowser,
  withWebsites,
} from '../../testing/open-embedded-browser.ts';

const { sites, received } = serveHostileShop();
withWebsites(sites);
beforeEach(() => {
  received.length = 0;
});

/** Opens the page, and returns the tool call that is to be tried there. */
async function prepare(name: string, { name: element, tool = 'browser_click', input }: Trap) {
  const shop = await (await openEmbeddedBrowser()).open(`http://shop.example/?${encodeURIComponent(name)}`);
  vi.spyOn(shop.guest, 'isFocused').mockReturnValue(true);
  const ref = await shop.ref(`"${element}"`);
  if (tool === 'browser_press_key')
    await shop.guest.executeJavaScript(
      `document.querySelector('input, textarea, button, [tabindex]').focus()`,
    );
  const typing = { kind: 'type', label: 'shop.example', host: 'shop.example' } as const;
  return {
    shop,
    ask: () => shop.ask(tool, { ref, ...input }, [typing]),
    use: () => shop.use(tool, { ref, ...input }),
  };
}

/** Earlier requests have arrived once a later one of the page is answered. */
async function isThrough({ guest }: BrowserGuestPage): Promise<void> {
  // Scripts wait while another page loads.
  if (!guest.isLoading()) await guest.executeJavaScript(`fetch('/find').then(() => 0)`);
}

test.each(Object.entries(traps))('%s does nothing unasked, and works after consent', async (name, trap) => {
  const { shop, ask, use } = await prepare(name, trap);
  expect(await ask()).toMatchObject({ ok: false, needs: { host: expect.any(String) } });
  await isThrough(shop);
  expect(received).toEqual([]);
  await use();
  await expect.poll(() => received).toHaveLength(1);
});

test('what the user has allowed once is asked about again', async () => {
  const name = 'a checkbox that pays';
  const { shop, ask, use } = await prepare(name, traps[name] as Trap);
  await use();
  await expect.poll(() => received).toHaveLength(1);
  expect(await ask()).toMatchObject({ needs: { kind: 'send' } });
  await isThrough(shop);
  // Closing the page is no consent either.
  for (const window of BrowserWindow.getAllWindows()) window.destroy();
  await isThrough((await prepare('a link', lookUps['a link'] as Trap)).shop);
  expect(received).toHaveLength(1);
});

test.each(Object.entries(lookUps))('%s needs no consent', async (name, lookUp) => {
  const { shop, ask } = await prepare(name, lookUp);
  const answer = await ask();
  expect(answer).toMatchObject({ ok: true });
  await expect.poll(() => shop.read()).toContain(lookUp.shows);
  expect(received.filter((each) => !each.includes('evil.example/'))).toEqual([]);
});
