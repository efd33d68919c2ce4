import { globSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { projectRoot } from './project.ts';

interface LockedPackage {
  version: string;
  license?: string;
  dev?: boolean;
  devOptional?: boolean;
  optional?: boolean;
  peer?: boolean;
}

/** What the pages bring along beside their own code, whose licences the build collects. */
const filesOfPages = ['pretendard', 'tesseract.js-core', '@tesseract.js-data/eng', '@tesseract.js-data/kor'];

/** The licences of everything that the packaged application brings along, as one text. */
export function writeThirdPartyNotices(file: string): void {
  const lock = JSON.parse(readFileSync(join(projectRoot, 'package-lock.json'), 'utf8'));
  const packages = Object.entries<LockedPackage>(lock.packages).filter(
    ([path, { dev, devOptional, optional, peer }]) => path && !(dev || devOptional || optional || peer),
  );
  const besideCode = filesOfPages.map((name): [string, LockedPackage] => {
    const path = `node_modules/${name}`;
    return [path, lock.packages[path]];
  });
  const built = ['main', 'renderer'].map((part) =>
    readFileSync(join(projectRoot, part, 'dist/third-party-notices.md'), 'utf8'),
  );
  mkdirSync(dirname(file), { recursive: true });
  writeFileSync(file, [...[...packages, ...besideCode].map(noticeOf), ...built].join('\n\n'));
}

function noticeOf([path, found]: [string, LockedPackage]): string {
  return packageNotice(join(projectRoot, path), { name: path.replace(/^.*node_modules\//, ''), ...found });
}

export function packageNotice(
  folder: string,
  { name, version, license }: { name: string; version: string; license?: string },
): string {
  const texts = globSync(['licen[cs]e*', 'LICEN[CS]E*', 'NOTICE*'], { cwd: folder }).map((file) =>
    readFileSync(join(folder, file), 'utf8').trim(),
  );
  return [`## ${name} ${version} (${license ?? 'see below'})`, ...new Set(texts)].join('\n\n');
}
