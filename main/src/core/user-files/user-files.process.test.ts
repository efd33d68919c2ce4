import { execFileSync, fork } from 'node:child_process';
import { once } from 'node:events';
import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { expect, onTestFinished, test } from 'vitest';
import { createTempDirectory } from '#main/features/diagnostics/testing/temp-directory.ts';
import { silence, withSilentDrive } from './testing/silent-drive.ts';
import { userFiles } from './user-files.ts';

test('reads files and passes on the errors of the system', async () => {
  const folder = createTempDirectory();
  const file = join(folder, '계약.txt');
  writeFileSync(file, 'lease');
  mkdirSync(join(folder, 'plans'));
  expect(await userFiles.stat(file)).toMatchObject({ kind: 'file', size: 5 });
  expect(await userFiles.readFolder(folder)).toEqual(
    expect.arrayContaining([
      { name: '계약.txt', kind: 'file' },
      { name: 'plans', kind: 'folder' },
    ]),
  );
  expect(Buffer.from(await userFiles.readFile(file)).toString()).toBe('lease');
  const { bytes, status } = await userFiles.readPart(file, 3, 10);
  expect([Buffer.from(bytes).toString(), status.size]).toEqual(['se', 5]);
  await expect(userFiles.stat(join(folder, 'gone'))).rejects.toMatchObject({ code: 'ENOENT' });
  await expect(userFiles.checkListable(file)).rejects.toMatchObject({ code: 'ENOTDIR' });
});

test.skipIf(process.platform === 'win32')('a pipe in place of a file holds nobody', async () => {
  const pipe = join(createTempDirectory(), 'report.pdf');
  execFileSync('mkfifo', [pipe]);
  await expect(userFiles.readFile(pipe)).rejects.toMatchObject({ code: 'EINVAL' });
});

test.skipIf(process.platform === 'win32')(
  'a drive that has stopped answering keeps no other one waiting',
  async () => {
    const folder = createTempDirectory();
    const healthyFile = join(createTempDirectory(), 'a.txt');
    writeFileSync(healthyFile, 'healthy');
    const speakAgain = silence(folder);
    const program = fileURLToPath(new URL('./testing/ask-silent-drive.ts', import.meta.url));
    const asking = fork(program, [folder, healthyFile], {
      env: { ...process.env, ...withSilentDrive(folder) },
    });
    onTestFinished(() => void asking.kill('SIGKILL'));
    expect((await once(asking, 'message'))[0]).toEqual({ size: 7, text: 'healthy' });
    speakAgain();
    expect((await once(asking, 'message'))[0]).toEqual(Array(10).fill('ENOENT'));
  },
);
