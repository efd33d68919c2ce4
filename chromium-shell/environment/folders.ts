import { existsSync, readFileSync } from 'node:fs';
import { homedir, tmpdir } from 'node:os';
import path from 'node:path';
import type { App } from 'electron';
import { commandLine } from './command-line.ts';
import { programInfo } from './program-info.ts';

export type FolderName = Parameters<App['getPath']>[0];

const appDataFolders: Partial<Record<NodeJS.Platform, string>> = {
  darwin: path.join(homedir(), 'Library/Application Support'),
  win32: process.env.APPDATA ?? path.join(homedir(), 'AppData/Roaming'),
};

const chosenFolders = new Map<string, string>();

/** A standard folder of the system, unless the application has set another path. */
export function getFolder(name: FolderName): string {
  return chosenFolders.get(name) ?? defaultFolder(name);
}

export function setFolder(name: string, folder: string): void {
  if (!path.isAbsolute(folder)) throw new Error('Path must be absolute');
  if (!existsSync(folder)) throw new Error('Failed to set path');
  chosenFolders.set(name, folder);
}

/** Data of the stand-in itself, such as the browser profile. */
export function getShellFolder(): string {
  return path.join(getFolder('sessionData'), 'chromium-shell');
}

function defaultFolder(name: FolderName): string {
  switch (name) {
    case 'home':
      return homedir();
    case 'appData':
      return (
        appDataFolders[process.platform] ?? process.env.XDG_CONFIG_HOME ?? path.join(homedir(), '.config')
      );
    case 'userData':
      return userDataFolder();
    case 'sessionData':
      return getFolder('userData');
    case 'logs':
      return path.join(getFolder('userData'), 'logs');
    case 'crashDumps':
      return path.join(getFolder('userData'), 'Crashpad');
    case 'temp':
      return tmpdir();
    case 'exe':
    case 'module':
      return process.execPath;
    case 'assets':
      return programInfo.folder;
    default:
      return namedFolder(name) ?? path.join(homedir(), name[0]?.toUpperCase() + name.slice(1));
  }
}

/** On Linux these folders have localised names, stored as `XDG_DOCUMENTS_DIR="$HOME/문서"`. */
function namedFolder(name: FolderName): string | undefined {
  try {
    const file = path.join(process.env.XDG_CONFIG_HOME ?? path.join(homedir(), '.config'), 'user-dirs.dirs');
    const key = name === 'downloads' ? 'DOWNLOAD' : name.toUpperCase();
    const [, folder] = new RegExp(`^XDG_${key}_DIR="(.+)"$`, 'm').exec(readFileSync(file, 'utf8')) ?? [];
    return folder?.replace('$HOME', homedir());
  } catch {
    return undefined;
  }
}

function userDataFolder(): string {
  const chosen = commandLine.getSwitchValue('user-data-dir') || process.env.TORVAN_USER_DATA;
  return chosen ? path.resolve(chosen) : path.join(getFolder('appData'), programInfo.name);
}
