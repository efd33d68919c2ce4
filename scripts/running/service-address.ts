import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';

const pathIn = (folder: string) => join(folder, 'service.address');

/** Lets later starts find the service that this process runs for the folder. */
export function leaveServiceAddress(folder: string, address: string): void {
  writeFileSync(pathIn(folder), `${process.pid} ${address}`);
}

/** Its port alone would not do: once the service has ended, the system gives the port to others. */
export async function findRunningService(folder: string): Promise<string | undefined> {
  try {
    const [pid, address] = readFileSync(pathIn(folder), 'utf8').split(' ') as [string, string];
    process.kill(Number(pid), 0);
    await fetch(address, { signal: AbortSignal.timeout(1000) });
    return address;
  } catch {
    return undefined;
  }
}
