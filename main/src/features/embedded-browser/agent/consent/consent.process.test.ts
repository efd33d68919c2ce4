import { expect, test, vi } from 'vitest';
import { productionSettings } from '#shared/settings/build-settings.ts';
import { openEmbeddedBrowser, withWebsites } from '../../testing/open-embedded-browser.ts';
import { page } from '../../testing/pages.ts';

// These pages react at once, so the pauses after each action are skipped.
vi.mock('../../../../core/async/pause.ts', () => ({ pause: async () => {} }));

withWebsites({
  'shop.example': page(`<title>Shop</title>
    <form onsubmit="event.preventDefault(); document.title = 'Sent'"><input aria-label="Address"></form>
    <button aria-label="Show weather">Pay £34</button>
    <form action="http://pay.example/"><input name="card-holder"><button>Next</button></form>
    <button id="pay" onclick="document.title = 'Paid'">Pay now (9:59)</button><button>Pay now (9:59)</button>
    <script>
      let left = 599;
      setInterval(() => {
        left -= 1;
        pay.textContent = 'Pay now (' + Math.floor(left / 60) + ':' + String(left % 60).padStart(2, '0') + ')';
      }, 20);
    </script>`),
  'covered.example': page(`<title>Covered</title><div style="height: 3000px"></div>
    <button aria-expanded="false" onclick="document.title = 'Read'">Read on</button><div style="height: 3000px"></div>
    <div style="position: fixed; inset: 0" onclick="document.title = 'Subscribed'">Subscribe</div>`),
  'swap.example':
    page(`<title>Swap</title><style>button, iframe { position: absolute; left: 0; top: 0; border: 0 }</style>
    <button aria-expanded="false" onclick="document.title = 'Sunny'" style="width: 200px; height: 50px">Weather</button>
    <iframe src="http://frame.example/" style="width: 200px; height: 50px; z-index: -1"></iframe>`),
  'frame.example': page(
    `<button onclick="this.textContent = 'Paid'" style="position: fixed; inset: 0">Pay</button>`,
  ),
  'news.example': page(`<title>News</title><input aria-label="Own">
    <iframe src="http://apart.example/"></iframe>`),
  'apart.example': page(
    `<title>Advertisement</title><input aria-label="Your name"><input type="file" aria-label="Photo">`,
  ),
});

const open = async (site: string) => (await openEmbeddedBrowser()).open(`http://${site}.example/`);

test('consent holds for a button that counts down meanwhile, but for no other button', async () => {
  const shop = await open('shop');
  const [ref = '', other] = (await shop.read()).match(/(?<="Pay now .*ref=)e\d+/g) ?? [];
  const asked = await shop.ask('browser_click', { ref });
  const needs = 'needs' in asked && asked.needs ? [asked.needs] : [];
  expect(needs).toMatchObject([{ kind: 'press', host: 'shop.example' }]);
  await expect.poll(() => shop.guest.executeJavaScript('pay.textContent')).not.toBe(needs[0]?.label);
  expect(await shop.ask('browser_click', { ref: other }, needs)).toMatchObject({ needs: { kind: 'press' } });
  expect(await shop.ask('browser_click', { ref }, needs)).toMatchObject({ result: { title: 'Paid' } });
});

test('the question tells what is seen on a button, and the site to which a form sends', async () => {
  const shop = await open('shop');
  expect(await shop.ask('browser_click', { ref: await shop.ref('Show weather') })).toMatchObject({
    needs: { label: 'Pay £34 (Show weather)' },
  });
  expect(await shop.ask('browser_click', { ref: await shop.ref('Next') })).toMatchObject({
    needs: { label: 'Next', host: 'shop.example', target: 'pay.example' },
  });
});

test('a click reaches a covered element, and not the one that covers it', async () => {
  const covered = await open('covered');
  const { title } = await covered.use('browser_click', { ref: await covered.ref('Read on') });
  expect(title).toBe('Read');
});

test('a click is not one on a frame that comes under the pointer at the last moment', async () => {
  const swap = await open('swap');
  const ref = await swap.ref('Weather');
  const { debugger: devTools } = swap.guest;
  const send = devTools.sendCommand.bind(devTools);
  vi.spyOn(devTools, 'sendCommand').mockImplementation(async (method, params, sessionId) => {
    if (params?.type === 'mousePressed')
      await swap.guest.executeJavaScript(`document.querySelector('iframe').style.zIndex = 1`);
    return send(method, params, sessionId);
  });
  expect(await swap.ask('browser_click', { ref })).toMatchObject({ result: { title: 'Sunny' } });
  expect(await swap.read()).toContain('"Pay"');
});

test('typing can be followed by Enter, which needs consent of its own once the text is there', async () => {
  const shop = await open('shop');
  vi.spyOn(shop.guest, 'isFocused').mockReturnValue(true);
  const input = { ref: await shop.ref('Address'), text: 'Seoul', submit: true };
  const typing = { kind: 'type', label: 'shop.example', host: 'shop.example' } as const;
  expect(await shop.ask('browser_type', input, [typing])).toMatchObject({ needs: { kind: 'enter' } });
  expect(await shop.read()).toContain('"Address" value="Seoul"');
  expect(shop.guest.getTitle()).toBe('Shop');
});

test('typing and attaching files need consent for the site, also for that of a frame', async () => {
  const news = await open('news');
  expect(await news.ask('browser_type', { ref: await news.ref('Own'), text: 'Mina' })).toMatchObject({
    needs: { kind: 'type', host: 'news.example' },
  });
  const ref = await news.ref('Your name');
  const needs = { kind: 'type', host: 'apart.example' };
  expect(await news.ask('browser_type', { ref, text: 'Mina' })).toMatchObject({ needs });
  expect((await news.use('browser_type', { ref, text: 'Mina' })).snapshot).toContain(
    '"Your name" value="Mina"',
  );
  const files = [
    { url: new URL('/a', productionSettings.apiBaseUrl), name: 'x'.repeat(100) },
    { url: 'https://files.example/?q=34', name: 'secret.txt' },
  ];
  expect(await news.ask('browser_attach_files', { ref: await news.ref('Photo'), files })).toMatchObject({
    needs: { kind: 'attach', label: `${'x'.repeat(80)}…, secret.txt (files.example)`, host: 'apart.example' },
  });
});
