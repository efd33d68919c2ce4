import { AppError } from '#shared/errors/app-error.ts';
import { Semaphore } from '../../../core/async/semaphore.ts';
import { TokenBucket } from '../../../core/async/token-bucket.ts';
import { untilAborted } from '../../../core/async/until-aborted.ts';
import { summarizeError } from '../../../core/diagnostics/error-summary.ts';
import { docSyncLog } from '../log/doc-sync-log.ts';
import { roundTo } from '../log/values.ts';
import type { ServerClient, TicketRequest, UploadTicket } from './client.ts';
import { judgeTicketResult, summarizeTicketAnswers } from './ticket-answer.ts';

const log = docSyncLog('upload', 'upload-ticket');

export interface TicketOptions {
  /** How many files one request may hold. */
  batchSize: number;
  /** How many calls may start in each interval. */
  qps: number;
  intervalMs: number;
  /** How long a file may wait for others to share its request. */
  maxWaitMs: number;
  maxConcurrency: number;
}

const DEFAULTS: TicketOptions = {
  batchSize: 50,
  qps: 10,
  intervalMs: 1000,
  maxWaitMs: 1000,
  maxConcurrency: 3,
};

interface Applicant {
  request: TicketRequest;
  queuedAt: number;
  resolve(ticket: UploadTicket): void;
  reject(error: unknown): void;
}

/** Requests upload tickets for many files in one call. */
export class UploadTicketService {
  readonly #serverClient: Pick<ServerClient, 'requestUploadTickets'>;
  readonly #options: TicketOptions;
  /** Ends the calls under way. */
  readonly #signal: AbortSignal | undefined;
  readonly #concurrency: Semaphore;
  readonly #pace: TokenBucket;
  #waiting: Applicant[] = [];
  #timer: NodeJS.Timeout | undefined;

  constructor(
    serverClient: Pick<ServerClient, 'requestUploadTickets'>,
    { signal, ...options }: Partial<TicketOptions> & { signal?: AbortSignal } = {},
  ) {
    this.#serverClient = serverClient;
    this.#signal = signal;
    this.#options = { ...DEFAULTS, ...options };
    const { maxConcurrency, qps, intervalMs } = this.#options;
    this.#concurrency = new Semaphore(maxConcurrency);
    this.#pace = new TokenBucket({ capacity: qps, refillMs: Math.ceil(intervalMs / qps) });
  }

  request(request: TicketRequest, signal?: AbortSignal): Promise<UploadTicket> {
    const { promise, resolve, reject } = Promise.withResolvers<UploadTicket>();
    this.#waiting.push({ request, queuedAt: performance.now(), resolve, reject });
    if (this.#waiting.length >= this.#options.batchSize) this.#flush();
    else this.#timer ??= setTimeout(() => this.#flush(), this.#options.maxWaitMs).unref();
    return untilAborted(promise, signal);
  }

  #flush(): void {
    clearTimeout(this.#timer);
    this.#timer = undefined;
    void this.#answer(this.#waiting.splice(0));
  }

  /** Files with the same content share one ticket. */
  async #answer(applicants: readonly Applicant[]): Promise<void> {
    const startedAt = performance.now();
    const byHash = Map.groupBy(applicants, ({ request }) => request.md5Hash);
    const requests = [...byHash.values()].flatMap(([first]) => (first ? [first.request] : []));
    const describe = () => ({
      requested: applicants.length,
      unique: requests.length,
      durationMs: Math.round(performance.now() - startedAt),
      ...summarizeWaits(applicants.map(({ queuedAt }) => startedAt - queuedAt)),
    });
    try {
      const results = await this.#send(requests);
      const resultByHash = new Map(results.map((result) => [result.hash, result]));
      const answers = applicants.map(({ request }) => ({
        request,
        ...judgeTicketResult(request.md5Hash, resultByHash.get(request.md5Hash)),
      }));
      for (const [i, { ticket, refusal }] of answers.entries()) {
        if (ticket) applicants[i]?.resolve(ticket);
        else applicants[i]?.reject(refusal);
      }
      const { batchSize, maxConcurrency, qps } = this.#options;
      log.info('upload_ticket_batch_finished', {
        ...describe(),
        ...summarizeTicketAnswers(answers),
        chunks: 1,
        batchSize,
        maxConcurrency,
        qps,
      });
    } catch (cause) {
      const error = AppError.wrap({ code: 'UploadTicket' }, cause);
      for (const { reject } of applicants) reject(error);
      if (this.#signal?.aborted) return;
      log.warn('upload_ticket_batch_failed', { ...describe(), error: summarizeError(error) });
    }
  }

  async #send(requests: readonly TicketRequest[]) {
    using _permit = await this.#concurrency.acquire(this.#signal);
    await this.#pace.take(this.#signal);
    return await this.#serverClient.requestUploadTickets(requests, this.#signal);
  }
}

function summarizeWaits(waits: readonly number[]) {
  const total = waits.reduce((sum, wait) => sum + wait, 0);
  return { queueAvgMs: roundTo(total / waits.length), queueMaxMs: roundTo(Math.max(...waits)) };
}
