import { mkdirSync, readFileSync, readlinkSync, rmSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';

/** After this time the browser hangs, or the process id belongs to another program. */
const HELD_TIME_LIMIT_MS = 20_000;

const PREFERENCES = {
  // Disables prompts that would appear in the application's windows.
  translate: { enabled: false },
  credentials_enable_service: false,
  // Electron does not block third-party cookies.
  profile: { password_manager_enabled: false, cookie_controls_mode: 0 },
  // Electron loads nothing ahead. Filters of requests would not hear of it.
  net: { network_prediction_options: 2 },
  // Continue where you left off: otherwise Chromium deletes session cookies when the last window closes.
  session: { restore_on_startup: 1 },
};

export function prepareProfile(folder: string): void {
  // Contains the port of an earlier run until the browser writes it again.
  rmSync(path.join(folder, 'DevToolsActivePort'), { force: true });
  // Prevents Chromium from reopening the pages of a killed application.
  rmSync(path.join(folder, 'Default/Sessions'), { recursive: true, force: true });
  mkdirSync(path.join(folder, 'Default'), { recursive: true });
  const file = path.join(folder, 'Default/Preferences');
  const preferences = readPreferences(file);
  for (const [name, value] of Object.entries(PREFERENCES))
    preferences[name] = typeof value === 'object' ? { ...(preferences[name] as object), ...value } : value;
  writeFileSync(file, JSON.stringify(preferences));
}

/** Waits for a browser that is still shutting down: a new one would only pass its arguments to it. */
export async function untilProfileIsFree(folder: string): Promise<void> {
  const deadline = performance.now() + HELD_TIME_LIMIT_MS;
  while (isHeld(folder) && performance.now() < deadline) await sleep(20);
}

/** The profile contains a symbolic link whose target ends with the process id, except on Windows. */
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
