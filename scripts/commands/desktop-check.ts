import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { Processes } from '#main/core/processes/processes.ts';
import { buildMacHelper, buildWindowsHelper } from '#main/features/computer-use/driver/build-helper.ts';
import { createHelperBridge } from '#main/features/computer-use/driver/helper-bridge.ts';
import { createHelperDriver } from '#main/features/computer-use/driver/helper-driver.ts';
import { LinuxDesktop } from '#main/features/computer-use/platform/linux/testing/linux-desktop.ts';
import {
  allPassed,
  checkHelper,
  formatResults,
} from '#main/features/computer-use/platform/testing/check-helper.ts';
import type {
  ConnectedHelper,
  EditorApp,
} from '#main/features/computer-use/platform/testing/edited-document.ts';
import { projectRoot } from '../lib/project.ts';
import { ensureTestPrograms } from '../lib/test-programs.ts';

const textEdit: EditorApp = { id: 'com.apple.TextEdit', mod: 'cmd', close: { key: 'w', mods: ['cmd'] } };
const notepad: EditorApp = { id: 'notepad.exe', mod: 'ctrl', close: { key: 'f4', mods: ['alt'] } };

const processes = new Processes();
/** Prints the output of a compiler that has failed. */
const compilers: Pick<Processes, 'run'> = {
  async run(program, args, options) {
    const finished = await processes.run(program, args, options);
    if (finished.exitCode !== 0) console.error(finished.stdout + finished.stderr);
    return finished;
  },
};
const folder = mkdtempSync(join(tmpdir(), 'desktop-check-'));
try {
  if (process.platform === 'linux') await checkOnLinux();
  else await checkHere();
} finally {
  processes.dispose();
  rmSync(folder, { recursive: true, force: true });
}

/** Uses a virtual display. */
async function checkOnLinux(): Promise<void> {
  ensureTestPrograms();
  const desktop = await LinuxDesktop.start();
  try {
    await check(desktop.installNotes(), desktop.connectHelper());
  } finally {
    desktop.stop();
  }
}

/** Uses the real desktop. */
async function checkHere(): Promise<void> {
  const isMac = process.platform === 'darwin';
  console.log('Building the helper program…');
  const build = isMac ? buildMacHelper : buildWindowsHelper;
  const outputFolder = join(projectRoot, 'out/computer-use');
  const given = process.env.TORVAN_CU_WINDOWS_HELPER;
  const program = given || (await build({ processes: compilers, roots: [projectRoot], outputFolder }));
  const bridge = createHelperBridge(program, processes);
  let pictures = 0;
  const tempFile = () => join(folder, `${++pictures}.png`);
  console.log('Hands off keyboard and mouse for a minute, please.');
  await check(isMac ? textEdit : notepad, {
    bridge,
    driver: createHelperDriver({ platform: isMac ? 'mac' : 'windows', bridge, tempFile }),
  });
}

async function check(app: EditorApp, helper: ConnectedHelper): Promise<void> {
  const results = await checkHelper(app, helper);
  console.log(formatResults(results));
  process.exitCode = allPassed(results) ? 0 : 1;
}
