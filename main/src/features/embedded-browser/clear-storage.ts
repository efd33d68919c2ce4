import { session } from 'electron';

/** What the sites of the embedded browser have stored; it is apart from the application's own session. */
export async function clearEmbeddedBrowserStorage(): Promise<void> {
  await session.fromPartition('persist:torvan-browser').clearStorageData();
}
