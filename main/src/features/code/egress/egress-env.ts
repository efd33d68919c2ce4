import { join } from 'node:path';

/**
 * Makes the agent's programs use the proxy, and keep their caches in its home: the sandbox lets them write nowhere
 * else.
 */
export function egressProxyEnv(proxyUrl: string, home: string): Record<string, string> {
  const noProxy = 'localhost,127.0.0.1,::1';
  const cache = (name: string) => join(home, 'cache', name);
  return {
    HTTP_PROXY: proxyUrl,
    HTTPS_PROXY: proxyUrl,
    http_proxy: proxyUrl,
    https_proxy: proxyUrl,
    NO_PROXY: noProxy,
    no_proxy: noProxy,
    NODE_USE_ENV_PROXY: '1',
    npm_config_cache: cache('npm'),
    npm_config_store_dir: cache('pnpm-store'),
    npm_config_update_notifier: 'false',
    YARN_CACHE_FOLDER: cache('yarn'),
    BUN_INSTALL_CACHE_DIR: cache('bun'),
    PIP_CACHE_DIR: cache('pip'),
  };
}
