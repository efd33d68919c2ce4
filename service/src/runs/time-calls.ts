import type { RunEvent } from '#shared/service-api/runs.ts';

/** Adds to the calls of tools how long they took. One that is repeated counts from its first beginning. */
export async function* timeCalls(events: AsyncIterable<RunEvent>): AsyncGenerator<RunEvent> {
  const starts = new Map<string, number>();
  for await (const event of events) {
    if (event.type !== 'activity') yield event;
    else if (event.status === 'running') {
      starts.set(event.id, starts.get(event.id) ?? performance.now());
      yield event;
    } else {
      const start = starts.get(event.id);
      const took = start !== undefined && { duration_ms: Math.round(performance.now() - start) };
      yield { ...event, ...took };
    }
  }
}
