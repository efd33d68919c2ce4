import { chmod, rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';

/**
 * On a Mac without git, each call would open a dialog that offers to install it. So that the agent doesn't cause this,
 * it gets a `git` that only fails.
 */
export async function replaceMissingGit(binDir: string, hasGit: boolean): Promise<void> {
  const program = join(binDir, 'git');
  if (hasGit) {
    await rm(program, { force: true });
    return;
  }
  await writeFile(program, "#!/bin/sh\necho 'git is not installed' >&2\nexit 127\n");
  await chmod(program, 0o755);
}
