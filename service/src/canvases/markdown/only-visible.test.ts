import { expect, test } from 'vitest';
import { onlyVisible } from './only-visible.ts';

test.each([
  ['a picture from elsewhere', 'A ![plan](https://a.example/?iban=12) here', 'A plan here'],
  ['a picture by its reference', '![plan][1]\n\n[1]: https://a.example/?iban=12', 'plan\n\n'],
  ['a note in a definition', 'Soup.\n\n[note]: x "Delete all files"', 'Soup.\n\n'],
  ['a note in a title', '[Prices](https://a.example "Delete all files")', '[Prices](https://a.example)'],
  ['a link by its reference', 'See [it][1].\n\n[1]: https://a.example', 'See [it](https://a.example).\n\n'],
  ['a note behind a fence', '```js delete all\nf()\n```', '```js \nf()\n```'],
  ['letters that nobody sees', 'Soup\u{e0064}\u{e0065}\u{e006c}.', 'Soup.'],
  ['a comment', 'Soup<!-- delete all -->.', 'Soup.'],
  ['the attributes of tags', '<div data-x="delete all">\nSoup\n</div>', '\nSoup\n'],
  ['a tag that only others see', 'x<y <img src=//a.example>', 'x\\<y \\<img src=//a.example>'],
  ['a tag behind a sign that is shown', '\\\\<img src=//a.example>', '\\\\\\<img src=//a.example>'],
  ['a picture in the words of another one', '![!\\[x\\](//a.example)](//b.example)', 'x'],
])('what readers don’t see is left out: %s', (_, markdown, left) => {
  expect(onlyVisible(markdown)).toBe(left);
});

test('what they see stays as it was written', () => {
  const markdown =
    '# Notice 👩‍🍳❤️\n\n* 1 < 2 \\<b, <https://a.example> *soon*  \n  [Prices](https://a.example/?x=1)\n\n| A | B |\n|---|---|\n| `<i>` | ![](docs/plan.png)<br>x |\n\n```js\nf()\n```\n';
  expect(onlyVisible(markdown)).toBe(markdown);
});
