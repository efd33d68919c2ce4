import type { Worker } from 'node:worker_threads';

export interface WorkerPoolOptions {
  start: () => Worker;
  /** How long an idle thread is kept. */
  idleTimeMs: number;
  /** Creates the error for a question whose thread exited without an answer. */
  toExitError: (exitCode: number) => Error;
}

export interface AskOptions<Question, Answer> {
  /**
   * For answers that consist of several messages: called for each one, returns whether it is the last. It can
   * also send further questions, so that the thread always has work.
   */
  isLast?: (part: Answer, askMore: (question: Question) => void) => boolean;
  /** Maximum time between two messages of a thread. Without it there is no limit. */
  responseTimeoutMs?: number;
}

/** The thread is blocked, for instance by a drive that does not respond. */
export class NotRespondingError extends Error {
  /** The code that systems use for the same condition. */
  readonly code = 'ETIMEDOUT';
}

/**
 * Busy threads of all pools. A thread that is blocked in a system call can't be ended, not even by
 * `terminate()`.
 */
const busyThreads = new Set<Worker>();

/** Terminates the busy threads. Returns how many remain blocked: the process would wait for them on exit. */
export function terminateBusyThreads(): number {
  for (const thread of busyThreads) void thread.terminate();
  return busyThreads.size;
}

/**
 * A pool of worker threads that answers each question in a thread of its own, so that a blocked one delays no
 * other. Idle threads are kept for a while, because starting one is slow.
 */
export class WorkerPool<Question, Answer> {
  readonly #options: WorkerPoolOptions;
  readonly #threads = new Set<Worker>();
  readonly #idleThreads = new Map<Worker, NodeJS.Timeout>();

  constructor(options: WorkerPoolOptions) {
    this.#options = options;
  }

  /** Number of threads, busy or idle. */
  get count(): number {
    return this.#threads.size;
  }

  /** Starts idle threads, so that the first questions need not wait for that. */
  prepare(count: number): void {
    for (let i = 0; i < count; i += 1) this.#keepForNextQuestion(this.#startThread());
  }

  async ask(question: Question, options: AskOptions<Question, Answer> = {}): Promise<Answer> {
    const thread = this.#takeIdleThread() ?? this.#startThread();
    busyThreads.add(thread);
    try {
      const answer = await this.#answerOf(thread, question, options);
      busyThreads.delete(thread);
      this.#keepForNextQuestion(thread);
      return answer;
    } catch (error) {
      // The question could not be sent, so the thread would stay idle for ever.
      void thread.terminate();
      throw error;
    }
  }

  /** Rejects pending questions. Blocked threads end when their system call returns. */
  close(): void {
    for (const thread of this.#threads) void thread.terminate();
  }

  async #answerOf(
    thread: Worker,
    question: Question,
    { isLast = () => true, responseTimeoutMs }: AskOptions<Question, Answer>,
  ): Promise<Answer> {
    const { promise: answer, resolve, reject } = Promise.withResolvers<Answer>();
    const giveUp = () =>
      reject(new NotRespondingError(`A thread has said nothing for ${responseTimeoutMs} ms`));
    const patience = responseTimeoutMs === undefined ? undefined : setTimeout(giveUp, responseTimeoutMs);
    const take = (part: Answer) => {
      patience?.refresh();
      if (isLast(part, (more) => thread.postMessage(more))) resolve(part);
    };
    const endWithoutAnswer = (exitCode: number) => reject(this.#options.toExitError(exitCode));
    thread.on('message', take).on('error', reject).on('exit', endWithoutAnswer);
    try {
      thread.postMessage(question);
      return await answer;
    } finally {
      clearTimeout(patience);
      thread.off('message', take).off('error', reject).off('exit', endWithoutAnswer);
    }
  }

  /** An idle thread needs an error handler as well, or its error would end the process. */
  #startThread(): Worker {
    const thread = this.#options.start();
    this.#threads.add(thread);
    return thread
      .on('error', () => this.#forget(thread))
      .on('exit', () => {
        this.#forget(thread);
        this.#threads.delete(thread);
        busyThreads.delete(thread);
      });
  }

  /** The one that was busy last, so that those end which nobody needs any more. */
  #takeIdleThread(): Worker | undefined {
    const thread = [...this.#idleThreads.keys()].at(-1);
    if (!thread) return undefined;
    this.#forget(thread);
    thread.ref();
    return thread;
  }

  #forget(thread: Worker): void {
    clearTimeout(this.#idleThreads.get(thread));
    this.#idleThreads.delete(thread);
  }

  #keepForNextQuestion(thread: Worker): void {
    // The last messages of a crashing thread arrive after it has exited.
    if (thread.threadId === -1) return;
    thread.unref();
    const end = () => {
      this.#idleThreads.delete(thread);
      void thread.terminate();
    };
    this.#idleThreads.set(thread, setTimeout(end, this.#options.idleTimeMs).unref());
  }
}
