import { mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { extractAll } from '@electron/asar';
import { pack } from '#scripts/packing/pack.ts';

/** By this mark the packager finds the switches in Electron's program: their version, their number, their state. */
const FUSES = Buffer.concat([
  Buffer.from('dL7pKGdnNz796PbbjQWNKmHXBZaB9tsX'),
  Buffer.from([1, 8]),
  Buffer.alloc(8, '0'),
]);

export interface UnpackedApplication extends AsyncDisposable {
  /** The main module, far from the project and its packages. */
  program: string;
}

/** Packs the application as for its users, around a program that is not Electron's, and takes it out again. */
export async function unpackedApplication(): Promise<UnpackedApplication> {
  const folder = await mkdtemp(join(tmpdir(), 'torvan-packed-'));
  const electron = join(folder, 'electron');
  await mkdir(join(electron, 'resources'), { recursive: true });
  await writeFile(join(electron, 'electron'), FUSES, { mode: 0o755 });
  const packed = join(folder, 'packed');
  const code = await pack(
    ['--linux', 'dir', `-c.electronDist=${electron}`, `-c.directories.output=${packed}`],
    'ignore',
  );
  if (code !== 0) throw new Error('The application could not be packed; "npm run package" tells why.');
  const unpacked = join(folder, 'unpacked');
  extractAll(join(packed, 'linux-unpacked/resources/app.asar'), unpacked);
  return {
    program: join(unpacked, 'main/dist/index.js'),
    [Symbol.asyncDispose]: () => rm(folder, { recursive: true }),
  };
}
