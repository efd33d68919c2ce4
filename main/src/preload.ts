import { contextBridge, ipcRenderer, webUtils } from 'electron';
import { DIAGNOSTICS_LOG_BATCH_CHANNEL } from '#shared/ipc/contract.ts';
import type { PageGlobals } from '#shared/ipc/page-globals.ts';
import { createPageBridge } from './core/ipc/page-bridge.ts';

const pageGlobals: PageGlobals = {
  torvan: createPageBridge(ipcRenderer),
  diagnostics: { logBatch: (batch) => ipcRenderer.send(DIAGNOSTICS_LOG_BATCH_CHANNEL, batch) },
  files: { getPath: (file) => webUtils.getPathForFile(file) },
  platform: process.platform,
};

for (const [name, value] of Object.entries(pageGlobals)) contextBridge.exposeInMainWorld(name, value);
