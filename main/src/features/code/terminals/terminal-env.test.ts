import { expect, test } from 'vitest';
import { shellOf, terminalEnv } from './terminal-env.ts';

test('on a Mac without a language in the environment, UTF-8 is set', () => {
  expect(terminalEnv({}, 'darwin').LC_CTYPE).toBe('UTF-8');
  expect(terminalEnv({ LANG: 'ko_KR.UTF-8' }, 'darwin').LC_CTYPE).toBeUndefined();
});

test.each([
  ['win32', { COMSPEC: 'C:\\cmd.exe' }, { program: 'C:\\cmd.exe', args: [] }],
  ['win32', {}, { program: 'powershell.exe', args: [] }],
  ['linux', { SHELL: '/bin/sh' }, { program: '/bin/sh', args: ['-l'] }],
] as const)('on %s with %j the shell is %j', (platform, env, shell) => {
  expect(shellOf(env, platform)).toEqual(shell);
});
