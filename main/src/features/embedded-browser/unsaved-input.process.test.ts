import { expect, test } from 'vitest';
import { openEmbeddedBrowser, withWebsites } from './testing/open-embedded-browser.ts';
import { page } from './testing/pages.ts';
import { hasUnsavedInput } from './unsaved-input.ts';

withWebsites({
  'form.example':
    page(`<input id="text" value="old"><input id="box" type="checkbox" checked><textarea id="area">old</textarea>
    <select id="list"><option>Post<option>Courier</select><div id="rich" contenteditable></div>`),
});

test('a page has unsaved input as soon as one of its fields was changed', async () => {
  const { guest } = await (await openEmbeddedBrowser()).open('http://form.example/');
  expect(await hasUnsavedInput(guest)).toBe(false);
  const changes = [
    `text.value = 'new'`,
    `box.checked = false`,
    `area.value = 'new'`,
    `list.value = 'Courier'`,
    `rich.textContent = 'new'`,
  ];
  for (const change of changes) {
    await guest.executeJavaScript(`${change}; 0`);
    expect([change, await hasUnsavedInput(guest)]).toEqual([change, true]);
    await guest.executeJavaScript('location.reload(); 0');
    await expect.poll(() => hasUnsavedInput(guest)).toBe(false);
  }
});
