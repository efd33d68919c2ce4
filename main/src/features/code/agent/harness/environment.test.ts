import { delimiter } from 'node:path';
import { expect, test } from 'vitest';
import { prependPath, scrubSecretEnv } from './environment.ts';

test("the agent's environment has no access to accounts, and no settings for another agent server", () => {
  const env = {
    HOME: '/home/kim',
    GITHUB_TOKEN: 'a',
    my_api_key: 'b',
    AWS_PROFILE: 'c',
    AWS_SECRET_ACCESS_KEY: 'd',
    NPM_TOKEN: 'e',
    OPENCODE_CONFIG: 'f',
    EMPTY: undefined,
  };
  expect(scrubSecretEnv(env)).toEqual({ HOME: '/home/kim' });
  expect(scrubSecretEnv(env, { allowAws: true })).toEqual({
    HOME: '/home/kim',
    AWS_PROFILE: 'c',
    AWS_SECRET_ACCESS_KEY: 'd',
  });
});

test.each([
  [{ Path: 'a', PATH: 'b' }, { Path: `bin${delimiter}a` }],
  [{ PATH: '' }, { PATH: 'bin' }],
  [{}, { PATH: 'bin' }],
])('prependPath puts the folder first in %j', (env, expected) => {
  expect(prependPath(env, 'bin')).toEqual(expected);
});
