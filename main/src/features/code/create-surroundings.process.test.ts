import { once } from 'node:events';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { startAgentTest, takeTurn } from './agent/testing/agent-test.ts';
import { createSurroundings } from './create-surroundings.ts';
import { createGit } from './git/git.ts';

// The commands are those of a POSIX shell.
test.skipIf(process.platform === 'win32')(
  'the agent shows the page that it has made, and reaches what is allowed',
  async () => {
    vi.stubEnv('TORVAN_CODE_SANDBOX', '0');
    vi.spyOn(console, 'info').mockImplementation(() => {});
    const agent = await startAgentTest();
    onTestFinished(() => agent.stop());
    const { root, folder, processes } = agent;
    const site = createServer((_request, response) => response.end('reached'));
    await once(site.listen(0, '127.0.0.1'), 'listening');
    onTestFinished(() => void site.close());
    const { port } = site.address() as AddressInfo;
    const { surroundings, stopAll } = createSurroundings({
      userDataPath: join(root, 'data'),
      settings: { codeAllowedHosts: [], codeAwsHosts: 'localhost', codeSearchHost: 'search.test' },
      gatewayUrl: () => `http://gateway.test:${port}/v1`,
      runGit: createGit(processes).runGit,
      onOpenRequest: async (owner, url) => `Page ${owner} shows ${new URL(url).pathname}`,
    });
    onTestFinished(stopAll);
    const askAgent = async (prompt: string, aws: boolean) => {
      const home = join(root, 'home');
      const prepared = await surroundings.prepare({
        owner: 1,
        folder,
        home,
        access: { envFiles: false, aws },
      });
      const driver = await agent.startDriver(prepared);
      const session = await driver.openSession({ directory: folder, model: 'anthropic/claude-sonnet-5-5' });
      const { summaries } = await takeTurn(driver, session, prompt);
      await driver.stop();
      return summaries.join('\n');
    };

    expect(await askAgent('make a page that says Hello', false)).toContain('Page 1 shows /index.html');
    // Otherwise curl goes to this machine directly.
    const command = `curl -s --noproxy "" http://localhost:${port}/`;
    const ask = `tool shell ${JSON.stringify({ command })}`;
    expect(await askAgent(ask, false)).toContain('허용된 주소가 아니라');
    expect(await askAgent(ask, true)).toContain('reached');
  },
);
