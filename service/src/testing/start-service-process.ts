import { rm } from 'node:fs/promises';
import { setTimeout as pause } from 'node:timers/promises';
import { startService } from '#scripts/lib/service.ts';
import { makeDataFolder, type TestService, type TestSettings, testSettings } from './start-service.ts';

export interface ServiceProcess extends TestService {
  /** Ends it without a chance to tidy up. */
  kill(): Promise<void>;
  /** Starts it again after `kill`, with its data and at the same address. */
  restart(): Promise<void>;
}

/** Like `startTestService`, but in a process of its own. */
export async function startServiceProcess(changes: TestSettings = {}): Promise<ServiceProcess> {
  const folder = await makeDataFolder();
  const settings = testSettings(changes);
  const env = { TORVAN_SERVICE_SETTINGS: JSON.stringify(settings) };
  const start = async (port: number): ReturnType<typeof startService> => {
    try {
      return await startService(folder, { port, env, print() {} });
    } catch (error) {
      // After a kill, Windows keeps the port for a moment.
      if ((error as NodeJS.ErrnoException).code !== 'EADDRINUSE') throw error;
      await pause(50);
      return start(port);
    }
  };
  let running = await start(0);
  const { address } = running;
  return {
    address,
    folder,
    account: settings.firstAccount,
    kill: () => running.kill(),
    async restart() {
      running = await start(Number(new URL(address).port));
    },
    async stop() {
      await running.stop();
      await rm(folder, { recursive: true, force: true });
    },
  };
}
