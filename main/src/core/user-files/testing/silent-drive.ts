import { execFileSync } from 'node:child_process';
import { closeSync, constants, openSync, unlinkSync } from 'node:fs';
import { fileURLToPath } from 'node:url';

const preload = fileURLToPath(new URL('./silent-drive-preload.ts', import.meta.url));

/** Environment variables that make a program see the folder on a drive that can stop responding. */
export function withSilentDrive(folder: string): NodeJS.ProcessEnv {
  return { NODE_OPTIONS: `--import=${preload}`, SILENT_FOLDER: folder };
}

/** Makes the drive stop responding; returns a function that revives it. */
export function silence(folder: string): () => void {
  const pipe = `${folder}.pipe`;
  execFileSync('mkfifo', [pipe]);
  return () => {
    // Opening a pipe for reading and writing does not block, and unblocks all readers.
    const descriptor = openSync(pipe, constants.O_RDWR);
    unlinkSync(pipe);
    closeSync(descriptor);
  };
}
