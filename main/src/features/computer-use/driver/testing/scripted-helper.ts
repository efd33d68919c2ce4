/**
 * A helper program for tests. Each request says how it is handled: answered at once or later, in pieces, with an
 * error, after invalid output, not at all, or by exiting. Before the program ends, it may have something to put back.
 */
import { writeFileSync } from 'node:fs';
import { createInterface } from 'node:readline';
import { setTimeout as sleep } from 'node:timers/promises';

export interface ScriptedRequest {
  /** Printed before the answer, and many times to stderr. */
  noise?: string;
  answer?: object;
  /** The answer is written byte by byte. */
  inPieces?: boolean;
  /** The answer waits until a request with this `id` has come. */
  after?: number;
  exit?: boolean;
  /** A file that is written a moment after the input has ended. */
  atEnd?: string;
}

let lastFile: string | undefined;
const held = new Map<number, () => Promise<void>>();

async function handle(request: ScriptedRequest & { id: number }): Promise<void> {
  const { id, noise, answer, inPieces, after, exit, atEnd } = request;
  lastFile = atEnd;
  if (after !== undefined) {
    held.set(after, () => handle({ ...request, after: undefined }));
    return;
  }
  if (noise) {
    process.stdout.write(noise);
    // More than the pipe holds. `process.stderr` would not wait until it is read.
    writeFileSync(2, noise.repeat(50_000));
  }
  if (answer) {
    const line = Buffer.from(`${JSON.stringify({ ...answer, id })}\n`);
    for (const piece of inPieces ? Array.from(line, (byte) => Buffer.of(byte)) : [line]) {
      process.stdout.write(piece);
      if (inPieces) await sleep(1);
    }
  }
  await held.get(id)?.();
  if (exit) process.exit();
}

for await (const line of createInterface({ input: process.stdin })) await handle(JSON.parse(line));
if (lastFile) {
  await sleep(300);
  writeFileSync(lastFile, '');
}
