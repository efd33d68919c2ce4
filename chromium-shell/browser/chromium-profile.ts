import { mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import path from 'node:path';

const PREFERENCES = {
  // Chromium would offer these in the middle of the application's windows.
  translate: { enabled: false },
  credentials_enable_service: false,
  profile: { password_manager_enabled: false },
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

function readPreferences(file: string): Record<string, unknown> {
  try {
    return JSON.parse(readFileSync(file, 'utf8'));
  } catch {
    return {};
  }
}
