import { globSync } from 'node:fs';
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
  // Features build on each other.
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

test('at every level, files and folders build on each other in one direction', () => {
  expect(circles()).toEqual([]);
});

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

/** The ways on which the product's imports lead back to where they began. */
function circles(): string[] {
  const ties = imports
    .filter(({ file, target }) => !isTest(file) && target.includes('/'))
    .map(({ file, target }) => neighboursOf(file, target));
  const tiesOf = Map.groupBy(ties, ([from]) => from);
  const found: string[] = [];
  const trail: string[] = [];
  const done = new Set<string>();
  const walk = (place: string) => {
    if (trail.includes(place)) found.push([...trail.slice(trail.indexOf(place)), place].join(' -> '));
    else if (!done.has(place)) {
      trail.push(place);
      for (const [, to] of tiesOf.get(place) ?? []) walk(to);
      trail.pop();
      done.add(place);
    }
  };
  for (const place of tiesOf.keys()) walk(place);
  return found;
}

/** What holds the two files in the innermost folder that holds both: the files themselves, or folders beside them. */
function neighboursOf(file: string, target: string): [from: string, to: string] {
  const [from, to] = [file.split('/'), target.split('/')];
  const depth = 1 + from.findIndex((name, index) => name !== to[index]);
  return [from.slice(0, depth).join('/'), to.slice(0, depth).join('/')];
}
