import { execFileSync } from 'node:child_process';
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { availableParallelism, tmpdir } from 'node:os';
import { join } from 'node:path';
import { setFlagsFromString } from 'node:v8';
import { runInNewContext } from 'node:vm';
import { runSyncCycle } from '#main/features/document-sync/cycle/run-cycle.ts';
import type { FolderScanEntry } from '#main/features/document-sync/scanning/contract.ts';
import { FollowedFolder } from '#main/features/document-sync/scanning/followed-folder.ts';
import { HashCacheSummary } from '#main/features/document-sync/scanning/hash/cache-summary.ts';
import { HasherRuntimeMonitor } from '#main/features/document-sync/scanning/hash/monitor/runtime-monitor.ts';
import { NativeHasher } from '#main/features/document-sync/scanning/hash/native-hasher.ts';
import { NativeHasherPool } from '#main/features/document-sync/scanning/hash/threads/hasher-pool.ts';
import { FolderScanner } from '#main/features/document-sync/scanning/scan/scanner.ts';
import { TimeSlices } from '#shared/async/time-slices.ts';
import { SYNC_SUPPORTED_EXTENSIONS } from '#shared/documents/types.ts';

/**
 * How long a folder of 100,000 documents takes to be found, hashed and looked at again, how long the main
 * thread pauses meanwhile, and the memory that it costs. Beside them stands what the system's own tools need
 * for the same files. Both run in turns and the fastest run of each counts, so that what else the machine does
 * meets neither. The first time threads start too, which from sources takes longer than in the built program.
 */

const FILES = 100_000;
const FILES_PER_FOLDER = 100;
const FILE_BYTES = 16 * 1024;
/** As many as are waited for at a time in the application. */
const HASHES_AT_ONCE = 1000;
const MAX_PAUSE_MS = 30;
/** Short runs, of which one or the other meets a quiet moment. */
const RUNS = 30;
const FILES_PER_HASH_RUN = 20_000;
const LIST_LIMIT = 1.2;
/** An open folder is looked at every few seconds, all day long: what counts is processor time, of all threads. */
const IDLE_LIMIT = 1.2;
const HASH_LIMIT = 1.1;
/** The tool that hashes gets as many processes; the rest of the machine is left to the main thread. */
const THREADS = Math.ceil(availableParallelism() / 2);

const folder = mkdtempSync(join(tmpdir(), 'torvan-bench-'));
const project = join(folder, 'project');
const pool = new NativeHasherPool({ hashMode: 'md5' });
/** Whatever else the machine does must not take threads away while they are measured. */
const steadyPool = { getMetrics: () => pool.getMetrics(), setResourceMaxWorkers: () => {} };
pool.setResourceMaxWorkers(THREADS);
try {
  createDocuments();
  const documents = new FollowedFolder(
    {
      scanner: new FolderScanner(),
      hasher: new NativeHasher(pool, new HasherRuntimeMonitor(steadyPool)),
      cacheSummary: new HashCacheSummary(),
      hashAlgorithmVersion: '1',
    },
    { projectId: 1, folderPath: project, databasePath: join(folder, 'sync.db') },
  );
  const { hashes } = documents;
  let found: readonly FolderScanEntry[] = [];
  const look = () =>
    runSyncCycle(
      {
        folder: documents,
        broadcaster: { updateFileTree: async () => {} },
        withdraw: () => {},
        jobManager: {
          replaceEntries: async (entries) => {
            found = entries;
          },
          removeEntries: () => {},
          enqueueEntries: async () => {},
        },
      },
      1,
      project,
      {
        forceSubmitAll: false,
        forceHash: false,
        filter: { include: [], exclude: [] },
        scopeGroup: { isEnabled: false, activeGroupId: null, folders: [] },
        supportedExtensions: SYNC_SUPPORTED_EXTENSIONS,
        shouldDiscardScanResult: () => false,
      },
    );

  const memoryBefore = usedMemory();
  const find = () => run('find', [project, '-type', 'f', '-printf', '%p %s %T@\n']);
  const md5Of = (files: readonly FolderScanEntry[]) => {
    const paths = files.map((file) => join(project, file.path)).join('\0');
    return () => run('xargs', ['-0', '-P', `${THREADS}`, '-n', '1000', 'openssl', 'md5'], paths);
  };
  const list = () => new FolderScanner().scan(project);
  const hash = (files: readonly FolderScanEntry[]) =>
    forEachFile(files, (file) => hashes.calculateForced(project, file));
  const lookUpAll = async () => {
    const slices = new TimeSlices();
    for (const file of found) {
      if (slices.isOver) await slices.next();
      await hashes.calculate(project, file);
    }
  };
  const listing = {
    'list, first time': await measure(list, find),
    list: await measure(list, find, { runs: RUNS, limitRatio: LIST_LIMIT }),
    'first look, snapshot written': await measure(look, find),
    'look again, nothing new': await measure(look, find),
    'the same, processor time': await measure(look, find, {
      runs: RUNS,
      limitRatio: IDLE_LIMIT,
      now: processorMs,
      timeOfTool: processorMsOfFind,
    }),
  };
  const some = found.slice(0, FILES_PER_HASH_RUN);
  const rows = {
    ...listing,
    'hash, first time': await measure(() => hash(found), md5Of(found)),
    hash: await measure(() => hash(some), md5Of(some), { runs: RUNS, limitRatio: HASH_LIMIT }),
    'hashes known': await measure(lookUpAll, md5Of(found)),
  };
  console.table(rows);
  console.log(`${Math.round((usedMemory() - memoryBefore) / 1e6)} MB of memory for ${found.length} files`);
  const isSlow = Object.values(rows).some(
    (row) => row['longest pause ms'] > MAX_PAUSE_MS || row.ratio > (row['limit ratio'] || Infinity),
  );
  if (isSlow) process.exitCode = 1;
  await documents.close();
} finally {
  await pool.close();
  rmSync(folder, { recursive: true, force: true });
}

function createDocuments(): void {
  for (let index = 0; index < FILES; index++) {
    const number = Math.floor(index / FILES_PER_FOLDER);
    const place = join(project, `부서 ${number % 20}`, `문서함 ${number}`);
    if (index % FILES_PER_FOLDER === 0) mkdirSync(place, { recursive: true });
    writeFileSync(join(place, `보고서 ${index}.pdf`), Buffer.alloc(FILE_BYTES, `${index} `));
  }
}

async function forEachFile(
  files: readonly FolderScanEntry[],
  work: (file: FolderScanEntry) => Promise<unknown>,
): Promise<void> {
  const waiting = files.values();
  const workOnNext = async () => {
    for (const file of waiting) await work(file);
  };
  await Promise.all(Array.from({ length: HASHES_AT_ONCE }, workOnNext));
}

async function measure(
  work: () => Promise<unknown>,
  tool: () => void,
  { runs = 1, limitRatio = 0, now = () => performance.now(), timeOfTool = () => timeOf(tool) } = {},
) {
  let ms = Infinity;
  let toolMs = Infinity;
  let longestPause = 0;
  for (let run = 0; run < runs; run++) {
    toolMs = Math.min(toolMs, timeOfTool());
    // What earlier work has left to tidy up is not part of this one.
    collectGarbage();
    const longestTurn = watchTurns();
    const startedAt = now();
    await work();
    ms = Math.min(ms, now() - startedAt);
    longestPause = Math.max(longestPause, longestTurn());
  }
  return {
    ms: Math.round(ms),
    'tool ms': Math.round(toolMs),
    ratio: Math.round((ms / toolMs) * 100) / 100,
    'limit ratio': limitRatio,
    'longest pause ms': Math.round(longestPause),
    'limit ms': MAX_PAUSE_MS,
  };
}

/**
 * Answers with the longest that this thread was busy without looking after anything else. It is computing time: when
 * the machine gives it to others, that is no fault of the work.
 */
function watchTurns(): () => number {
  const busyMs = () => {
    const { user, system } = process.threadCpuUsage();
    return (user + system) / 1000;
  };
  let longest = 0;
  let before = busyMs();
  const look = () => {
    const now = busyMs();
    longest = Math.max(longest, now - before);
    before = now;
  };
  const timer = setInterval(look, 1);
  return () => {
    clearInterval(timer);
    look();
    return longest;
  };
}

function processorMs(): number {
  const { user, system } = process.cpuUsage();
  return (user + system) / 1000;
}

/**
 * As the shell's "times" tells it in its second line: "0m1.060000s 0m1.180000s". It cuts off less than a hundredth of
 * a second, so several runs are told together.
 */
function processorMsOfFind(): number {
  const script = 'for i in 1 2 3 4 5; do find "$0" -type f -printf "%p %s %T@\\n" > /dev/null; done; times';
  const [, ofTool = ''] = execFileSync('sh', ['-c', script, project], { encoding: 'utf8' }).split('\n');
  const seconds = ofTool.split(' ').map((time) => Number.parseFloat(time.replace(/^.*m/, '')));
  return (seconds.reduce((sum, time) => sum + time, 0) * 1000) / 5;
}

function timeOf(work: () => void): number {
  const startedAt = performance.now();
  work();
  return performance.now() - startedAt;
}

function run(command: string, args: string[], input = ''): void {
  execFileSync(command, args, { input, stdio: ['pipe', 'ignore', 'inherit'] });
}

function collectGarbage(): void {
  setFlagsFromString('--expose-gc');
  runInNewContext('gc')();
}

function usedMemory(): number {
  collectGarbage();
  const { heapUsed, external } = process.memoryUsage();
  return heapUsed + external;
}
