import { workerData } from 'node:worker_threads';

const MAX_BYTES = 1_000_000_000;
const LOOKS_EVERY_MS = 100;

// The database holds its own thread until a query ends, and has no limits that work here.
const end = performance.now() + workerData.maxMs;
setInterval(() => {
  if (performance.now() > end || process.memoryUsage.rss() > MAX_BYTES) process.kill(process.pid, 'SIGKILL');
}, LOOKS_EVERY_MS);
