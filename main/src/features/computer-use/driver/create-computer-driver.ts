import { join } from 'node:path';
import { screen } from 'electron';
import { makePrivateTempFolder } from '#main/core/paths/private-temp-folder.ts';
import type { Processes } from '#main/core/processes/processes.ts';
import type { BuildSettings } from '#shared/settings/build-settings.ts';
import type { ComputerDriver, GetDriver } from './computer-driver.ts';
import { computerPlatform } from './computer-platform.ts';
import { withDipCoordinates } from './dip-coordinates.ts';
import { createHelperBridge } from './helper-bridge.ts';
import { createHelperDriver } from './helper-driver.ts';
import { locateHelperBinary } from './locate-helper.ts';

export interface ComputerDriverOptions {
  processes: Pick<Processes, 'start' | 'run'>;
  settings: Pick<BuildSettings, 'computerUseHelper'>;
}

/** All callers share one driver. If its creation fails, the next call tries again. */
export function createComputerDriver(options: ComputerDriverOptions) {
  let creation: Promise<ComputerDriver> | undefined;
  const getDriver: GetDriver = () => {
    creation ??= create(options).catch((error) => {
      creation = undefined;
      throw error;
    });
    return creation;
  };
  return {
    getDriver,
    async close(): Promise<void> {
      const driver = await creation?.catch(() => undefined);
      await driver?.close();
    },
  };
}

async function create({ processes, settings }: ComputerDriverOptions): Promise<ComputerDriver> {
  const binary = await locateHelperBinary({ processes, settings });
  // The maintenance of the diagnostics deletes old files in this folder.
  const folder = makePrivateTempFolder('torvan-computer-use');
  let screenshots = 0;
  const driver = createHelperDriver({
    platform: computerPlatform(settings) ?? 'windows',
    bridge: createHelperBridge(binary, processes),
    tempFile: () => join(folder, `${process.pid}-${Date.now()}-${++screenshots}.png`),
  });
  return process.platform === 'win32' ? withDipCoordinates(driver, screen) : driver;
}
