import path from 'node:path';
import { app } from 'electron';

/** What the system has to hand to the program so that it reaches this application: nothing once it is packaged. */
export function launchArguments(): string[] {
  const [, entryScript] = process.argv;
  if (!process.defaultApp || !entryScript) return [];
  // On another folder for the user's data runs another application.
  const userData = app.commandLine.getSwitchValue('user-data-dir');
  return [path.resolve(entryScript), ...(userData ? [`--user-data-dir=${path.resolve(userData)}`] : [])];
}
