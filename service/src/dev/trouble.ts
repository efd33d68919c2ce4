import { setTimeout as delay } from 'node:timers/promises';
import type { HttpBindings } from '@hono/node-server';
import type { Context } from 'hono';
import { createMiddleware } from 'hono/factory';
import { HTTPException } from 'hono/http-exception';
import type { ContentfulStatusCode } from 'hono/utils/http-status';
import { z } from 'zod';
import { type UploadTicketResult, UploadTicketsAnswer } from '#shared/service-api/documents.ts';
import { accessDenied, policyExpired, storageFull } from '../documents/storage-error.ts';

const Effect = z.discriminatedUnion('kind', [
  z.strictObject({
    kind: z.literal('status'),
    status: z.number().int().min(400).max(599),
    detail: z.string().default('Trouble on request'),
  }),
  /** Answers this in place of what the service would: a refusal with a code, or a preview that never comes. */
  z.strictObject({
    kind: z.literal('answer'),
    status: z.number().int().min(200).max(599).default(200),
    body: z.record(z.string(), z.unknown()),
  }),
  /**
   * Meets a run instead of a call, a scheduled one, too: it is held up by the delay and may fail. The path is the
   * one that begins runs of its conversation.
   */
  z.strictObject({ kind: z.literal('run'), fails: z.boolean() }),
  /** Leaves the first result out of an answer to upload tickets. */
  z.strictObject({ kind: z.literal('missing_result') }),
  /** Refuses the first document of a request for upload tickets. */
  z.strictObject({ kind: z.literal('rejected_document'), error_code: z.string() }),
  /** Gives the first document a ticket that goes nowhere: it succeeds, stays PENDING and has no address. */
  z.strictObject({ kind: z.literal('ticket_without_address') }),
  z.strictObject({ kind: z.literal('upload_refused') }),
  z.strictObject({ kind: z.literal('upload_expired') }),
  z.strictObject({ kind: z.literal('storage_full') }),
  /** Breaks the connection of an event stream after some events. */
  z.strictObject({ kind: z.literal('cut_stream'), after_events: z.number().int().min(0) }),
]);
type Effect = z.infer<typeof Effect>;

export const Trouble = z.strictObject({
  method: z.enum(['GET', 'POST', 'PUT', 'PATCH', 'DELETE']).optional(),
  /** The whole path; `*` stands for any one segment. */
  path: z.string(),
  /** How many calls it meets. */
  times: z.number().int().min(1).default(1),
  delay_ms: z.number().int().min(0).default(0),
  effect: Effect.optional(),
});
export type Trouble = z.input<typeof Trouble>;

/** What tests have asked to go wrong, in the order in which it will. */
export class TroubleList {
  #pending: z.output<typeof Trouble>[] = [];
  #cleared = Promise.withResolvers<void>();

  add(trouble: z.output<typeof Trouble>): void {
    this.#pending.push(trouble);
  }

  /** What is being held up goes on, too. */
  clear(): void {
    this.#pending = [];
    this.#cleared.resolve();
    this.#cleared = Promise.withResolvers();
  }

  /** To be awaited by each run before it answers; rejects when the run is to fail. */
  async meetRun(conversationId: number, signal: AbortSignal): Promise<void> {
    const trouble = this.#take('POST', `/core/conversations/${conversationId}/runs`, true);
    if (!trouble) return;
    await Promise.race([delay(trouble.delay_ms, undefined, { signal }), this.#cleared.promise]);
    if (trouble.effect?.kind === 'run' && trouble.effect.fails) throw new Error('Trouble on request');
  }

  readonly middleware = createMiddleware<{ Bindings: HttpBindings }>(async (c, next) => {
    const trouble = this.#take(c.req.method, c.req.path);
    if (!trouble) return next();
    await delay(trouble.delay_ms);
    if (!trouble.effect) return next();
    return carryOut(trouble.effect, c, next);
  });

  #take(method: string, path: string, isRun = false) {
    const trouble = this.#pending.find(
      (entry) =>
        (entry.method ?? method) === method &&
        isMatch(entry.path, path) &&
        (entry.effect?.kind === 'run') === isRun,
    );
    if (trouble && --trouble.times === 0) this.#pending = this.#pending.filter((entry) => entry !== trouble);
    return trouble;
  }
}

function isMatch(pattern: string, path: string): boolean {
  const expected = pattern.split('/');
  const segments = path.split('/');
  return (
    expected.length === segments.length && expected.every((text, i) => text === '*' || text === segments[i])
  );
}

async function carryOut(
  effect: Effect,
  c: Context<{ Bindings: HttpBindings }>,
  next: () => Promise<void>,
): Promise<Response | undefined> {
  switch (effect.kind) {
    case 'status':
      throw new HTTPException(effect.status as ContentfulStatusCode, { message: effect.detail });
    case 'answer':
      return c.json(effect.body, effect.status as ContentfulStatusCode);
    case 'upload_refused':
      return accessDenied();
    case 'upload_expired':
      return policyExpired();
    case 'storage_full':
      return storageFull();
    case 'missing_result':
    case 'rejected_document':
    case 'ticket_without_address': {
      await next();
      const [first, ...others] = UploadTicketsAnswer.parse(await c.res.json()).results;
      // The new answer takes over the headers of the old one.
      c.res.headers.delete('Content-Length');
      c.res = Response.json({ results: [...(first ? spoil(first, effect) : []), ...others] });
      return undefined;
    }
    case 'cut_stream': {
      await next();
      const cut = () => c.env.outgoing.destroy();
      c.res = new Response(c.res.body?.pipeThrough(cutAfter(effect.after_events, cut)), c.res);
      return undefined;
    }
  }
}

function spoil({ md5_hash }: UploadTicketResult, effect: Effect): UploadTicketResult[] {
  const result = { md5_hash, presigned_url: null, upload_fields: null };
  switch (effect.kind) {
    case 'rejected_document':
      return [{ ...result, success: false, status: null, error_code: effect.error_code }];
    case 'ticket_without_address':
      return [{ ...result, success: true, status: 'PENDING' }];
    default:
      return [];
  }
}

/** An event stream arrives here one event a chunk. */
function cutAfter(events: number, cut: () => void): TransformStream<Uint8Array, Uint8Array> {
  let passed = 0;
  return new TransformStream({
    transform(chunk, controller) {
      if (passed++ < events) controller.enqueue(chunk);
      else cut();
    },
  });
}
