import { chmodSync, existsSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { Processes } from '../../core/processes/processes.ts';
import { type ComputerUseOptions, createComputerUse } from './create-computer-use.ts';

/** As on a Mac, where it gives the user's input method back. */
const HELPER = `#!/bin/sh
while read -r request; do id=$((id + 1)); echo "{\\"apps\\":[],\\"id\\":$id}"; done
sleep 0.3
touch "$0.put-back"
`;

test.runIf(process.platform === 'linux')(
  'whoever quits right after the agent has typed gets back what its helper program has switched off',
  async () => {
    const folder = mkdtempSync(join(tmpdir(), 'computer-use-'));
    onTestFinished(() => rmSync(folder, { recursive: true }));
    const computerUseHelper = join(folder, 'helper');
    writeFileSync(computerUseHelper, HELPER);
    chmodSync(computerUseHelper, 0o755);
    const processes = new Processes();
    onTestFinished(() => processes.dispose());
    const options = {
      settings: { computerUseHelper },
      configService: { get: () => null, set() {} },
      i18nService: { translate: (key: string) => key },
      processes,
    };
    const feature = createComputerUse(options as unknown as ComputerUseOptions);
    const [{ handlers }] = feature.handlers as unknown as [
      { handlers: { listInstalledApps(): Promise<unknown> } },
    ];
    await handlers.listInstalledApps();
    await feature.dispose();
    expect(existsSync(`${computerUseHelper}.put-back`)).toBe(true);
  },
);
