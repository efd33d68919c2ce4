import { startTestSync } from './start-sync.ts';

/** Synchronises a folder until it is killed. Started with its project and the cookies as a JSON record. */
const { cookies, projectId, folder, ...place } = JSON.parse(process.argv[2] ?? '');
const { service } = startTestSync({
  ...place,
  fetch(url, init) {
    const headers = new Headers(init.headers);
    headers.set('Cookie', cookies);
    return fetch(url, { ...init, headers });
  },
});
await service.start(projectId, folder);
// What waits keeps no process alive.
setInterval(() => {}, 1000);
