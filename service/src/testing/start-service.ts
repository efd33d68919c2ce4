import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { z } from 'zod';
import { openServer } from '../http/open-server.ts';
import { startService } from '../service.ts';
import { ServiceSettings } from '../settings/service-settings.ts';

/** Opens the mails and the stand-in for Google. */
export const DEVELOPER_CODE = 'developer';

export interface TestService {
  address: string;
  /** Where it keeps its data. */
  folder: string;
  /** Signs in from the start. */
  account: ServiceSettings['firstAccount'];
  /** Ends it and removes its data. */
  stop(): Promise<void>;
}

/** A service in this process, in a temporary folder, on a free port, at the lowest cost and pace. */
export async function startTestService(changes: TestSettings = {}): Promise<TestService> {
  const folder = await makeDataFolder();
  const settings = testSettings(changes);
  const service = await startService({
    folder,
    server: await openServer(0),
    isDevelopment: true,
    settings,
    print() {},
  });
  return {
    address: service.address,
    folder,
    account: settings.firstAccount,
    async stop() {
      await service.close();
      await rm(folder, { recursive: true, force: true });
    },
  };
}

export type TestSettings = z.input<typeof ServiceSettings>;

/** A busy machine takes its time. */
const patienceMs = { answered: 60_000, unread: 60_000, open: 60_000 };

export function testSettings({ databases, ...changes }: TestSettings): ServiceSettings {
  return ServiceSettings.parse({
    passwordCost: 2,
    wordDelayMs: 0,
    lookAgainMs: 0,
    processingWorkers: 2,
    developerCode: DEVELOPER_CODE,
    databases: { patienceMs, ...databases },
    ...changes,
  });
}

export function makeDataFolder(): Promise<string> {
  return mkdtemp(join(tmpdir(), 'torvan-service-'));
}
