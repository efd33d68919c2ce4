/*
 * Platform and environment are arguments, so the lists of all three systems can be checked on any
 * of them.
 */
import { expect, test } from 'vitest';
import { placesOfChromium } from './find-chromium.ts';

// The relative `bin` is skipped, as is the unset LOCALAPPDATA. First and last entry together show
// that names take precedence over folders.
test.each([
  ['linux', { PATH: 'bin:/usr/bin:/opt/bin' }, '/usr/bin/chromium', '/opt/bin/microsoft-edge'],
  [
    'darwin',
    { HOME: '/Users/kim' },
    '/Applications/Chromium.app/Contents/MacOS/Chromium',
    '/Users/kim/Applications/Microsoft Edge.app/Contents/MacOS/Microsoft Edge',
  ],
  [
    'win32',
    { ProgramFiles: 'C:\\Program Files', 'ProgramFiles(x86)': 'C:\\Program Files (x86)' },
    'C:\\Program Files\\Chromium\\Application\\chrome.exe',
    'C:\\Program Files (x86)\\Microsoft\\Edge\\Application\\msedge.exe',
  ],
] as const)('on %s a browser is looked for where its installer puts it', (platform, env, first, last) => {
  const places = placesOfChromium(platform, env);
  expect([places.at(0), places.at(-1)]).toEqual([first, last]);
});
