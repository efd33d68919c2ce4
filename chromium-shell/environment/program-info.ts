import { readFileSync } from 'node:fs';
import path from 'node:path';

interface ProgramInfo {
  folder: string;
  name: string;
  version: string;
}

/** Reads the package.json closest to the program. */
function findProgramInfo(startFolder: string): ProgramInfo {
  for (let folder = startFolder; ; folder = path.dirname(folder)) {
    const description = readPackageJson(folder);
    if (description) {
      const { name = 'Electron', productName = name, version = '0.0.0' } = description;
      return { folder, name: productName, version };
    }
    if (folder === path.dirname(folder)) return { folder: startFolder, name: 'Electron', version: '0.0.0' };
  }
}

function readPackageJson(folder: string): Record<string, string> | undefined {
  try {
    return JSON.parse(readFileSync(path.join(folder, 'package.json'), 'utf8'));
  } catch {
    return undefined;
  }
}

export const programInfo = findProgramInfo(path.dirname(process.argv[1] ?? process.cwd()));
