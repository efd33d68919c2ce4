import { defineIpcContract, ipcEvent, ipcMethod } from '../contract.ts';

/** Not built yet: the names stand, their signatures come with what answers them. */
const open = () => ipcMethod<(...args: unknown[]) => unknown>();

export const code = defineIpcContract('code', {
  openWindow: open(),
  pickFolder: open(),
  models: open(),
  start: open(),
  sendPrompt: open(),
  sessions: open(),
  history: open(),
  pendingApprovals: open(),
  respondApproval: open(),
  setAutoApprove: open(),
  interrupt: open(),
  changedFiles: open(),
  stop: open(),
  previewStatic: open(),
  setFolderAccess: open(),
  gitStatus: open(),
  gitDiff: open(),
  gitInit: open(),
  gitCommit: open(),
  gitCreateBranch: open(),
  gitPush: open(),
  terminalOpen: open(),
  terminalWrite: open(),
  terminalResize: open(),
  terminalClose: open(),

  event: ipcEvent<unknown[]>({ addsUp: true }),
  terminalData: ipcEvent<unknown[]>({ addsUp: true }),
  terminalExit: ipcEvent<unknown[]>({ addsUp: true }),
});
