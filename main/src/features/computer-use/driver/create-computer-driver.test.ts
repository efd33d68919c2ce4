import { chmodSync, mkdirSync, mkdtempSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { Processes } from '#main/core/processes/processes.ts';
import { buildMacHelper, buildWindowsHelper } from './build-helper.ts';
import { createComputerDriver } from './create-computer-driver.ts';

let folder: string;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'computer-driver-'));
});
afterEach(() => {
  vi.unstubAllEnvs();
  rmSync(folder, { recursive: true });
});

test.runIf(process.platform === 'linux')(
  'on Linux the setting has to name the helper, and a failed start is tried again',
  async () => {
    vi.stubEnv('TMPDIR', folder);
    const processes = new Processes();
    const { getDriver: unnamed } = createComputerDriver({ processes, settings: { computerUseHelper: '' } });
    await expect(unnamed()).rejects.toThrow('unsupported_platform');

    const computerUseHelper = join(folder, 'helper');
    const { getDriver } = createComputerDriver({ processes, settings: { computerUseHelper } });
    await expect(getDriver()).rejects.toThrow(`helper_missing: ${computerUseHelper}`);
    writeFileSync(computerUseHelper, '');
    await expect(getDriver()).rejects.toMatchObject({ code: 'helper_missing' });
    chmodSync(computerUseHelper, 0o755);

    // Another user has made the folder for screenshots.
    const isSomebodyElse = vi.spyOn(process, 'getuid').mockReturnValue(4711);
    mkdirSync(join(folder, 'torvan-computer-use-4711'));
    await expect(getDriver()).rejects.toThrow('Belongs to another user');
    isSomebodyElse.mockRestore();

    const [driver, same] = await Promise.all([getDriver(), getDriver()]);
    expect(same).toBe(driver);
    expect(driver.platform).toBe('windows');
    // Screenshots are written there.
    const screenshots = join(folder, `torvan-computer-use-${process.getuid?.()}`);
    expect(statSync(screenshots).mode & 0o777).toBe(0o700);
  },
);

describe('in development the helper is built from its sources', () => {
  const finished = { exitCode: 0, stdout: '', stderr: '', isTruncated: false };

  function writeSource(path: string, text: string): void {
    const file = join(folder, 'main/src/features/computer-use/platform', path);
    mkdirSync(dirname(file), { recursive: true });
    writeFileSync(file, text);
  }

  test.each([
    ['macOS', buildMacHelper, 'mac/helper/ComputerUseHelper.swift', ''],
    [
      'Windows',
      buildWindowsHelper,
      'windows/helper/ComputerUseHelper.csproj',
      '/torvan-computer-use-helper.exe',
    ],
  ])(
    'on %s, again when they have changed or the last build failed',
    async (_system, build, source, inner) => {
      const run = vi.fn(async (_program: string, args: readonly string[]) => {
        const output = `${args[args.indexOf('-o') + 1]}${inner}`;
        mkdirSync(dirname(output), { recursive: true });
        writeFileSync(output, 'program');
        return finished;
      });
      const options = {
        processes: { run },
        roots: ['/no/such/folder', folder],
        outputFolder: join(folder, 'out'),
      };
      await expect(build(options)).rejects.toThrow('helper_source_missing');

      writeSource(source, 'first');
      run.mockImplementationOnce(async (...call) => {
        await run.getMockImplementation()?.(...call);
        return { ...finished, exitCode: 1, stdout: 'line 1: no', stderr: 'line 1: no' };
      });
      await expect(build(options)).rejects.toThrow('helper_build_failed: line 1: no');
      const first = await build(options);
      expect(await build(options)).toBe(first);
      expect(run).toHaveBeenCalledTimes(2);
      writeSource(source, 'second');
      expect(await build(options)).not.toBe(first);
    },
  );

  test('the error says which compiler is missing', async () => {
    writeSource('windows/helper/ComputerUseHelper.csproj', '');
    const run = async () => {
      throw Object.assign(new Error('spawn dotnet ENOENT'), { code: 'ENOENT' });
    };
    const building = buildWindowsHelper({ processes: { run }, roots: [folder], outputFolder: folder });
    await expect(building).rejects.toThrow(
      'helper_build_failed: .NET SDK(dotnet)를 찾지 못했다 (TORVAN_CU_WINDOWS_HELPER로 지정 가능)',
    );
  });
});
