import type { DiagnosticProcess, DiagnosticRecord } from '#shared/diagnostics/event.ts';
import { summarizeConsoleArguments } from './serialize-console.ts';

interface ConsoleSink {
  process: DiagnosticProcess;
  log(record: DiagnosticRecord): void;
}

let remove: (() => void) | undefined;
let isRecording = false;

/** Records the console's warnings and errors beside printing them. There is one bridge a page. */
export function installConsoleBridge(sink: ConsoleSink): () => void {
  if (remove) return remove;
  const { warn, error } = console;
  console.warn = recordAfter(warn, 'warn', sink);
  console.error = recordAfter(error, 'error', sink);
  remove = () => {
    if (!remove) return;
    remove = undefined;
    Object.assign(console, { warn, error });
  };
  return remove;
}

function recordAfter(print: typeof console.error, level: 'warn' | 'error', sink: ConsoleSink) {
  return (...args: unknown[]): void => {
    print.apply(console, args);
    // What recording itself prints must not be recorded again.
    if (isRecording) return;
    isRecording = true;
    try {
      record(args, level, sink);
    } catch {
      // Values may refuse to be read; the caller only wanted to print them.
    } finally {
      isRecording = false;
    }
  };
}

function record(args: unknown[], level: 'warn' | 'error', sink: ConsoleSink): void {
  const summary = summarizeConsoleArguments(args);
  sink.log({
    level,
    channel: 'diagnostic',
    process: sink.process,
    module: 'console',
    event: `console_${level}`,
    message: summary.message,
    fingerprint: `console.${sink.process}.${level}`,
    payload: { message: summary.message, argumentCount: args.length, arguments: summary.arguments },
  });
}
