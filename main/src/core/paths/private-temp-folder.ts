import { lstatSync, mkdirSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

/** A folder in the system's temporary one, which all users of a Linux machine share: there each has a folder of their own. */
export function privateTempFolder(name: string): string {
  return join(tmpdir(), process.platform === 'linux' ? `${name}-${process.getuid?.()}` : name);
}

/** Fails if another user has made the folder before, who could read and replace what is written there. */
export function makePrivateTempFolder(name: string): string {
  const folder = privateTempFolder(name);
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  // Of a link, not of what it leads to.
  const { uid } = lstatSync(folder);
  if (process.getuid && process.getuid() !== uid) throw new Error(`Belongs to another user: ${folder}`);
  return folder;
}
