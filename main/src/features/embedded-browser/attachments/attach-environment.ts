import { rm } from 'node:fs/promises';
import { join } from 'node:path';
import { app, session } from 'electron';
import { filterRequests } from '../../../core/net/filter-requests.ts';
import { leadsToPublicWeb } from '../public-address.ts';
import type { AttachEnvironment } from './prepare-attach-files.ts';

const NAME = 'browser-uploads';
const folder = () => join(app.getPath('userData'), NAME);

/** Downloads use a session of their own, without cookies. */
export function createAttachEnvironment(): AttachEnvironment {
  const uploads = session.fromPartition(NAME);
  filterRequests(uploads, async ({ url }) => url.startsWith('https:') && leadsToPublicWeb(url, uploads));
  return {
    root: folder(),
    fetch: (url, options) => uploads.fetch(url, { ...options, credentials: 'omit' }),
  };
}

/** Deletes all files that were downloaded to be uploaded to websites. */
export async function removeUploads(): Promise<void> {
  await rm(folder(), { recursive: true, force: true });
}
