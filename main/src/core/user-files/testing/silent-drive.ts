import { execFileSync } from 'node:child_process';
import { closeSync, constants, openSync, unlinkSync } from 'node:fs';
import { fileURLToPath } from 'node:url';

const preload = fileURLToPath(new URL('./silent-drive-preload.ts', import.meta.url));

/** The environment of a program for which the folder lies on a drive that can fall silent. */
export function withSilentDrive(folder: string): NodeJS.ProcessEnv {
  return { NODE_OPTIONS: `--import=${preload}`, SILENT_FOLDER: folder };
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
