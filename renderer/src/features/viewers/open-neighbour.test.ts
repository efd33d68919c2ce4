import { expect, test } from 'vitest';
import { pathSeparator } from '#renderer/shared/paths.ts';
import { neighbourOf } from './open-neighbour.ts';

test.each([
  ['prices.md', 'docs/2025/prices.md'],
  ['./prices.md#water', 'docs/2025/prices.md'],
  ['../2024/price%20list.md?plain', 'docs/2024/price list.md'],
  ['..\\100%.md', 'docs/100%.md'],
  ['/readme.md', 'readme.md'],
  ['../../../../../etc/passwd', 'etc/passwd'],
])('"%s" leads to %s', (address, path) => {
  const from = ['docs', '2025', 'contents.md'].join(pathSeparator);
  expect(neighbourOf(from, address)).toBe(path.replaceAll('/', pathSeparator));
});
