import { type ChildProcess, spawn } from 'node:child_process';
import { END_TREES } from './process-trees.ts';

const POSIX_GUARD = `${END_TREES}
pids=
while read -r verb pid; do
  if [ "$verb" = add ]; then pids="$pids $pid"; continue; fi
  left=
  for each in $pids; do [ "$each" = "$pid" ] || left="$left $each"; done
  pids=$left
done
end_trees $pids
`;

const WINDOWS_GUARD = `
$pids = @{}
while ($null -ne ($line = [Console]::In.ReadLine())) {
  $verb, $id = $line -split ' '
  if ($verb -eq 'add') { $pids[$id] = $true } else { $pids.Remove($id) }
}
foreach ($id in $pids.Keys) { taskkill /PID $id /T /F }
`;

/**
 * Ends what the application started when the application itself ends without a word: killed, or crashed. A small
 * process hears which ones run, and that its input closes. It starts with the first of them.
 */
export class ProcessGuard {
  #guard: ChildProcess | undefined;

  add(pid: number): void {
    this.#tell(`add ${pid}\n`);
  }

  remove(pid: number): void {
    this.#tell(`remove ${pid}\n`);
  }

  #tell(line: string): void {
    this.#guard ??= start();
    this.#guard.stdin?.write(line);
  }
}

function start(): ChildProcess {
  const [program, ...args] =
    process.platform === 'win32'
      ? ['powershell.exe', '-NoProfile', '-NonInteractive', '-Command', WINDOWS_GUARD]
      : ['/bin/sh', '-c', POSIX_GUARD];
  // In a group of its own it outlives a Ctrl+C in the terminal that ends the application.
  const guard = spawn(program as string, args, {
    detached: process.platform !== 'win32',
    stdio: ['pipe', 'ignore', 'ignore'],
    windowsHide: true,
  });
  const report = (error: Error) => console.warn('[PROCESSES] Started programs go unguarded:', error.message);
  guard.on('error', report);
  guard.stdin?.on('error', report);
  guard.unref();
  return guard;
}
