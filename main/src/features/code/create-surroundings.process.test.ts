import { once } from 'node:events';
import { mkdirSync, mkdtempSync, realpathSync, rmSync, writeFileSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { Processes } from '../../core/processes/processes.ts';
import { createSurroundings } from './create-surroundings.ts';
import { createGit } from './git/git.ts';

// The commands are those of a POSIX shell.
test.skipIf(process.platform === 'win32')(
  'a command shows pages, and reaches what the folder grants',
  async () => {
    vi.stubEnv('TORVAN_CODE_SANDBOX', '0');
    vi.spyOn(console, 'info').mockImplementation(() => {});
    const place = realpathSync(mkdtempSync(join(tmpdir(), 'torvan-surroundings-')));
    const folder = join(place, 'project');
    mkdirSync(folder);
    writeFileSync(join(folder, 'index.html'), 'hello');
    const site = createServer((_request, response) => response.end('reached'));
    await once(site.listen(0, '127.0.0.1'), 'listening');
    const { port } = site.address() as AddressInfo;
    const processes = new Processes();
    const { surroundings, folderAccessStore, stopAll } = createSurroundings({
      userDataPath: join(place, 'data'),
      settings: { codeAllowedHosts: [], codeAwsHosts: 'localhost', codeSearchHost: 'search.test' },
      gatewayUrl: () => `http://gateway.test:${port}/v1`,
      runGit: createGit(processes).runGit,
      onOpenRequest: async (owner, url, root) => `${owner} ${new URL(url).pathname} ${root}`,
    });
    onTestFinished(async () => {
      await stopAll();
      site.close();
      rmSync(place, { recursive: true, force: true });
    });

    const home = join(place, 'home');
    const request = { owner: 1, folder, home };
    const run = async (command: string) => {
      const { binDir, env } = await surroundings.prepare({
        ...request,
        access: surroundings.accessOf(folder),
      });
      const { stdout } = await processes.run('/bin/sh', ['-c', command], {
        cwd: folder,
        // Otherwise curl would go to local names by itself.
        env: { ...env, PATH: `${binDir}:${process.env.PATH}`, NO_PROXY: '127.0.0.1', no_proxy: '127.0.0.1' },
      });
      return stdout;
    };
    const ask = `curl -s http://localhost:${port}/`;
    expect(await run('torvan-preview index.html')).toBe(`1 /index.html ${folder}\n`);
    expect(await run(ask)).toContain('허용된 주소가 아니라');
    folderAccessStore.set(folder, { envFiles: false, aws: true });
    expect(await run(ask)).toBe('reached');
  },
);
