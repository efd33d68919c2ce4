import { execFileSync } from 'node:child_process';
import { closeSync, constants, openSync, unlinkSync } from 'node:fs';
import { fileURLToPath } from 'node:url';

const preload = fileURLToPath(new URL('./silent-drive-preload.ts', import.meta.url));

/** What a program is started with for which the folder lies on a drive that can fall silent. */
export function withSilentDrive(folder: string) {
  return { execArgv: ['--import', preload], env: { ...process.env, SILENT_FOLDER: folder } };
}

/** Answers with what makes the drive speak again. */
export function silence(folder: string): () => void {
  const pipe = `${folder}.pipe`;
  execFileSync('mkfifo', [pipe]);
  return () => {
    // Who opens it for both directions waits for nobody, and lets go all who wait.
    const descriptor = openSync(pipe, constants.O_RDWR);
    unlinkSync(pipe);
    closeSync(descriptor);
  };
}
