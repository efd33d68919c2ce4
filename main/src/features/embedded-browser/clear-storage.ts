import { session } from 'electron';

/** Clears the stored data of the embedded browser, which has a session of its own. */
export async function clearEmbeddedBrowserStorage(): Promise<void> {
  await session.fromPartition('persist:torvan-browser').clearStorageData();
}
