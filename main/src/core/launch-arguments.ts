import path from 'node:path';
import { app } from 'electron';

/** Arguments that start this application from its executable. A packaged application needs none. */
export function launchArguments(): string[] {
  const [, entryScript] = process.argv;
  if (!process.defaultApp || !entryScript) return [];
  // A different user-data folder means a different instance of the application.
  const userData = app.commandLine.getSwitchValue('user-data-dir');
  return [path.resolve(entryScript), ...(userData ? [`--user-data-dir=${path.resolve(userData)}`] : [])];
}
