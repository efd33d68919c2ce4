import { expect, test } from 'vitest';
import { harmlessSettings, type Setting } from './harmless-settings.ts';

test.each<[setting: Setting, isKept: boolean]>([
  [['user.signingkey', 'ABCD'], true],
  // Git would open the file with the key there.
  [['user.signingkey', '//server/key'], false],
  [['user.signingkey', '\\\\server\\key'], false],
  [['user.signingkey', '\\??\\UNC\\server\\key'], false],
  [['remote.origin.url', '//server/repository.git'], true],
  [['core.attributesfile', 'a'], false],
  [['filter.lfs.clean', 'git-lfs clean -- %f'], true],
  [['filter.lfs.clean', 'git-lfs clean -- %f; id'], false],
])('harmlessSettings keeps %j: %j', (setting, isKept) => {
  const kept = harmlessSettings([setting], false);
  expect(kept.some((each) => `${each}` === `${setting}`)).toBe(isKept);
});
