import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { mayCall, windowMessages } from '#main/core/windows/window-messages.ts';
import type { IpcContract } from '#shared/ipc/contract.ts';
import { ipcContractRegistry } from '#shared/ipc/registry.ts';
import { importsOf } from './lib/imports.ts';
import { projectRoot } from './lib/project.ts';

const contracts: readonly IpcContract[] = Object.values(ipcContractRegistry);

test.each(Object.entries(windowMessages))(
  'the window %s may call what its page calls, no more',
  (type, messages) => {
    const calls = callsOf(`renderer/src/pages/${type}/main.tsx`);
    const refused = calls.filter((call) => !mayCall(type as keyof typeof windowMessages, ...call));
    expect(refused.map((call) => call.join('.'))).toEqual([]);

    const unused = messages.filter(
      (message) =>
        !calls.some(([namespace, method]) => [namespace, `${namespace}.${method}`].includes(message)),
    );
    expect(unused).toEqual([]);
  },
);

/** The methods that are named in the files of a page, dialogs and panels that load later included. */
function callsOf(entry: string): [namespace: string, method: string][] {
  const files = new Set([entry]);
  for (const file of files)
    for (const target of importsOf(file)) if (/^(renderer|shared)\/.*\.tsx?$/.test(target)) files.add(target);
  return [...files].flatMap((file) => {
    const text = readFileSync(join(projectRoot, file), 'utf8');
    return contracts
      .filter(({ name }) => usesNamespace(text, name))
      .flatMap(({ name, methods }) =>
        methods
          .filter((method) => new RegExp(`\\b${method}\\b`).test(text))
          .map((method): [string, string] => [name, method]),
      );
  });
}

/** `window.torvan.name`, or `const { name } = window.torvan`. */
function usesNamespace(text: string, name: string): boolean {
  return new RegExp(`window\\.torvan\\.${name}\\b|\\{[^}]*\\b${name}\\b[^}]*\\} = window\\.torvan;`).test(
    text,
  );
}
