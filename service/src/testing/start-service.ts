import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { z } from 'zod';
import { startService } from '#scripts/lib/service.ts';
import { ServiceSettings } from '../settings/service-settings.ts';

export interface TestService {
  address: string;
  /** Where it keeps its data. */
  folder: string;
  /** Signs in from the start. */
  account: ServiceSettings['firstAccount'];
  /** Ends it without a chance to tidy up. */
  kill(): Promise<void>;
  /** Starts it again after `kill`, with its data and at the same address. */
  restart(): Promise<void>;
  /** Ends it in order and removes its data. */
  stop(): Promise<void>;
}

/** A service of its own in a temporary folder, on a free port, at the lowest cost and pace. */
export async function startTestService(settings: z.input<typeof ServiceSettings> = {}): Promise<TestService> {
  const folder = await mkdtemp(join(tmpdir(), 'torvan-service-'));
  const full = ServiceSettings.parse({ passwordCost: 2, wordDelayMs: 0, processingWorkers: 2, ...settings });
  const env = { TORVAN_SERVICE_SETTINGS: JSON.stringify(full) };
  const start = (port: number) => startService(folder, { port, env, print: () => {} });
  let running = await start(0);
  const { address } = running;
  return {
    address,
    folder,
    account: full.firstAccount,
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
