import { mkdirSync, readFileSync, readlinkSync, rmSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';

/** After that it is a browser that hangs, or another program with the number of one that was killed. */
const HELD_TIME_LIMIT_MS = 20_000;

const PREFERENCES = {
  // Chromium would offer these in the middle of the application's windows.
  translate: { enabled: false },
  credentials_enable_service: false,
  // Electron's pages send cookies to every site that lets them.
  profile: { password_manager_enabled: false, cookie_controls_mode: 0 },
  // "Continue where you left off": otherwise cookies without an expiry end with the last window.
  session: { restore_on_startup: 1 },
};

export function prepareProfile(folder: string): void {
  // Written anew once the browser listens; until then nobody shall find the port of an earlier run.
  rmSync(path.join(folder, 'DevToolsActivePort'), { force: true });
  // The pages of an application that was killed, which Chromium would open again.
  rmSync(path.join(folder, 'Default/Sessions'), { recursive: true, force: true });
  mkdirSync(path.join(folder, 'Default'), { recursive: true });
  const file = path.join(folder, 'Default/Preferences');
  const preferences = readPreferences(file);
  for (const [name, value] of Object.entries(PREFERENCES))
    preferences[name] = typeof value === 'object' ? { ...(preferences[name] as object), ...value } : value;
  writeFileSync(file, JSON.stringify(preferences));
}

/** A browser that is still ending holds its profile; a further one would only hand over to it. */
export async function untilProfileIsFree(folder: string): Promise<void> {
  const deadline = performance.now() + HELD_TIME_LIMIT_MS;
  while (isHeld(folder) && performance.now() < deadline) await sleep(20);
}

/** Chromium leaves a link there to a name that ends with the number of its process; on Windows it doesn't. */
function isHeld(folder: string): boolean {
  try {
    const holder = readlinkSync(path.join(folder, 'SingletonLock'));
    return process.kill(Number(holder.slice(holder.lastIndexOf('-') + 1)), 0);
  } catch {
    return false;
  }
}

function readPreferences(file: string): Record<string, unknown> {
  try {
    return JSON.parse(readFileSync(file, 'utf8'));
  } catch {
    return {};
  }
}
