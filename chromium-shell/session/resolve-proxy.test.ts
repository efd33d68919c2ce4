import { expect, test } from 'vitest';
import { resolveProxy } from './resolve-proxy.ts';

const env = {
  https_proxy: 'http://proxy.example:3128',
  HTTP_PROXY: 'proxy.example',
  no_proxy: 'intranet.example, .local:80',
};

test.each([
  ['https://storage.example/a', env, 'PROXY proxy.example:3128'],
  ['http://storage.example/a', env, 'PROXY proxy.example:80'],
  ['https://files.intranet.example/', env, 'DIRECT'],
  ['https://nas.local/', env, 'DIRECT'],
  ['https://notlocal/', env, 'PROXY proxy.example:3128'],
  ['https://127.0.0.1:8080/', env, 'DIRECT'],
  ['https://storage.example/a', { all_proxy: 'socks5://proxy.example:1080' }, 'SOCKS5 proxy.example:1080'],
  ['https://storage.example/a', { ...env, no_proxy: '*' }, 'DIRECT'],
  ['https://storage.example/a', {}, 'DIRECT'],
])('%s with %j', (address, environment, expected) => {
  expect(resolveProxy(address, environment)).toBe(expected);
});
