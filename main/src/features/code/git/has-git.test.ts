import { chmodSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { createGitCheck } from './has-git.ts';

test.skipIf(process.platform === 'win32')(
  'on a Mac, git counts as missing until the developer tools or another git are installed, and is never run to find out',
  async () => {
    const run = vi.fn(async () => ({ exitCode: 2, stdout: '', stderr: '', isTruncated: false }));
    const env = { PATH: '/usr/bin:/bin' };
    const hasGit = createGitCheck({ run }, { platform: 'darwin', env });
    expect(await hasGit()).toBe(false);
    run.mockResolvedValueOnce({ exitCode: 0, stdout: '', stderr: '', isTruncated: false });
    expect([await hasGit(), await hasGit()]).toEqual([true, true]);
    expect(run.mock.calls).toEqual(Array(2).fill(['/usr/bin/xcode-select', ['-p']]));

    const homebrew = mkdtempSync(join(tmpdir(), 'torvan-git-'));
    onTestFinished(() => rmSync(homebrew, { recursive: true }));
    writeFileSync(join(homebrew, 'git'), '');
    chmodSync(join(homebrew, 'git'), 0o755);
    const other = createGitCheck({ run }, { platform: 'darwin', env: { PATH: `${homebrew}:/usr/bin` } });
    expect(await other()).toBe(true);
  },
);
