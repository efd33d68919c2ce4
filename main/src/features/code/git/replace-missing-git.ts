import { chmod, rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';

/** The agent calls git all the time. Where that would open a dialog, it finds a program here that only says no. */
export async function replaceMissingGit(binDir: string, hasGit: boolean): Promise<void> {
  const program = join(binDir, 'git');
  if (hasGit) {
    await rm(program, { force: true });
    return;
  }
  await writeFile(program, "#!/bin/sh\necho 'git is not installed' >&2\nexit 127\n");
  await chmod(program, 0o755);
}
