import { globSync } from 'node:fs';
import { dirname } from 'node:path';
import { expect, test } from 'vitest';
import { importsOf } from './lib/imports.ts';
import { projectRoot } from './lib/project.ts';

/** The parts of the house, the most particular first, and what each may import beside itself and packages. */
const rules: readonly { part: RegExp; mayImport: readonly RegExp[] }[] = [
  { part: /^shared\/src\//, mayImport: [] },
  { part: /^main\/src\/core\//, mayImport: [/^shared\/src\//] },
  // Features get each other's services when the application starts.
  { part: /^main\/src\/features\/[^/]+\//, mayImport: [/^shared\/src\//, /^main\/src\/core\//] },
  { part: /^main\/src\//, mayImport: [/^shared\/src\//, /^main\/src\//] },
  { part: /^renderer\/src\/shared\//, mayImport: [/^shared\/src\//] },
  // Features build on each other; another test keeps them from doing so in a circle.
  {
    part: /^renderer\/src\/features\//,
    mayImport: [/^shared\/src\//, /^renderer\/src\/shared\//],
  },
  {
    part: /^renderer\/src\/pages\/[^/]+\//,
    mayImport: [/^shared\/src\//, /^renderer\/src\/(shared|features)\//],
  },
  // How the pages are built.
  { part: /^renderer\/(?!src\/)/, mayImport: [/^shared\/src\//] },
  { part: /^chromium-shell\//, mayImport: [] },
  { part: /^service\//, mayImport: [/^shared\/src\//] },
  { part: /^(scripts|e2e|bench)\//, mayImport: [/.*/] },
];

/** Only these may know that windows and the operating system exist. */
const mayImportElectron = /^(main\/src|chromium-shell|e2e)\//;

const sources = globSync('{shared,main,renderer,chromium-shell,service,scripts,e2e,bench}/**/*.{ts,tsx}', {
  cwd: projectRoot,
  exclude: ['**/dist/**', '**/node_modules/**'],
}).map((file) => file.replaceAll('\\', '/'));

const imports = sources.flatMap((file) => importsOf(file).map((target) => ({ file, target })));

test('a folder imports only what it may', () => {
  const offences = imports.filter(({ file, target }) => !isAllowed(file, target));
  expect(offences.map(({ file, target }) => `${file} imports ${target}`)).toEqual([]);
});

test('no two files import each other in a circle', () => {
  expect(circlesAmong(({ file, target }) => [file, target])).toEqual([]);
});

test('no two folders import each other in a circle', () => {
  expect(circlesAmong(({ file, target }) => [dirname(file), dirname(target)], areApart)).toEqual([]);
});

test('no two rooms import each other in a circle, with all that lies within them', () => {
  const room =
    /^(?:renderer\/src\/(?:features|shared)|main\/src\/core|service\/src|shared\/src|chromium-shell)\/[^/]+/;
  const roomOf = (file: string) => room.exec(file)?.[0] ?? file;
  const ends = ({ file, target }: (typeof imports)[number]): [string, string] => [
    roomOf(file),
    roomOf(target),
  ];
  expect(circlesAmong(ends, (from, to) => from !== to)).toEqual([]);
});

/** A folder and what lies within it are one thing. */
function areApart(folder: string, other: string): boolean {
  return !`${folder}/`.startsWith(`${other}/`) && !`${other}/`.startsWith(`${folder}/`);
}

function isAllowed(file: string, target: string): boolean {
  if (target === 'electron') return mayImportElectron.test(file);
  if (!target.includes('/')) return true;
  const rule = rules.find(({ part }) => part.test(file));
  const own = rule?.part.exec(file)?.[0];
  if (!rule || !own) return false;
  // Tests may start the real neighbours of what they test.
  if (isTest(file)) return true;
  return target.startsWith(own) || rule.mayImport.some((part) => part.test(target));
}

function isTest(file: string): boolean {
  return /\.test\.tsx?$|\/testing\//.test(file);
}

/** The ways on which the product's imports lead back to where they began; `ends` says what each import ties. */
function circlesAmong(
  ends: (found: (typeof imports)[number]) => [from: string, to: string],
  counts: (from: string, to: string) => boolean = () => true,
): string[] {
  const ties = imports
    .filter(({ file, target }) => !isTest(file) && target.includes('/'))
    .map(ends)
    .filter(([from, to]) => counts(from, to));
  const tiesOf = Map.groupBy(ties, ([from]) => from);
  const circles: string[] = [];
  const trail: string[] = [];
  const done = new Set<string>();
  const walk = (place: string) => {
    if (trail.includes(place)) circles.push([...trail.slice(trail.indexOf(place)), place].join(' -> '));
    else if (!done.has(place)) {
      trail.push(place);
      for (const [, to] of tiesOf.get(place) ?? []) walk(to);
      trail.pop();
      done.add(place);
    }
  };
  for (const place of tiesOf.keys()) walk(place);
  return circles;
}
