import { defineIpcContract, ipcEvent, ipcMethod } from '../contract.ts';

/** Not built yet: the names stand, their signatures come with what answers them. */
const open = () => ipcMethod<(...args: unknown[]) => unknown>();

export const computerUse = defineIpcContract('computerUse', {
  permissionStatus: open(),
  openPermissionSettings: open(),
  listInstalledApps: open(),
  appIcons: open(),
  capability: open(),
  runTool: open(),
  cancel: open(),
  endTurn: open(),
  releaseConversation: open(),
  approvals: open(),
  decide: open(),
  resume: open(),
  stop: open(),
  state: open(),

  stateChanged: ipcEvent<unknown[]>(),
  approvalsChanged: ipcEvent<unknown[]>(),
});

export const embeddedBrowser = defineIpcContract('embeddedBrowser', { execute: open() });
