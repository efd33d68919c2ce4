import type { Worker } from 'node:worker_threads';

export interface AnsweringThreadsOptions {
  start: () => Worker;
  /** How long a thread waits for another question. */
  idleTimeMs: number;
  /** What a question fails with whose thread ended without an answer. */
  toExitError: (exitCode: number) => Error;
}

export interface AskOptions<Question, Answer> {
  /**
   * A long answer may come in parts: this gets each of them at once and tells whether it ends the answer. It may
   * also go on asking, so that the thread has its next question before it has answered the last one.
   */
  isLast?: (part: Answer, askMore: (question: Question) => void) => boolean;
  /** How long the thread may say nothing before it is given up. Without it, it may take as long as it likes. */
  patienceMs?: number;
}

/** A thread waits for something that never comes, such as a drive that has stopped answering. */
export class NoAnswer extends Error {
  /** As systems call it that notice it themselves. */
  readonly code = 'ETIMEDOUT';
}

/** Those of all kinds that are at work. Nothing can end one that waits in the system, not even `terminate()`. */
const busyThreads = new Set<Worker>();

/** Answers how many are left, for which the process would wait before it ends. */
export function endBusyThreads(): number {
  for (const thread of busyThreads) void thread.terminate();
  return busyThreads.size;
}

/**
 * Answers each question in a thread of its own, so that none waits for another and the main thread for
 * none. Questions come in rows and starting a thread takes its time, so threads are kept for a while.
 */
export class AnsweringThreads<Question, Answer> {
  readonly #options: AnsweringThreadsOptions;
  readonly #threads = new Set<Worker>();
  readonly #idleThreads = new Map<Worker, NodeJS.Timeout>();

  constructor(options: AnsweringThreadsOptions) {
    this.#options = options;
  }

  /** How many there are, whatever they do. */
  get count(): number {
    return this.#threads.size;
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
      // A question that never reached it leaves the thread waiting.
      void thread.terminate();
      throw error;
    }
  }

  /** Questions that are under way fail. Threads that wait in the system end when that lets them go. */
  close(): void {
    for (const thread of this.#threads) void thread.terminate();
  }

  async #answerOf(
    thread: Worker,
    question: Question,
    { isLast = () => true, patienceMs }: AskOptions<Question, Answer>,
  ): Promise<Answer> {
    const { promise: answer, resolve, reject } = Promise.withResolvers<Answer>();
    const giveUp = () => reject(new NoAnswer(`A thread has said nothing for ${patienceMs} ms`));
    const patience = patienceMs === undefined ? undefined : setTimeout(giveUp, patienceMs);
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

  /** One that breaks down while nobody asks it anything would otherwise end the process. */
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

  #takeIdleThread(): Worker | undefined {
    const [thread] = this.#idleThreads.keys();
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
    // The last messages of a thread that breaks down arrive together with its end.
    if (thread.threadId === -1) return;
    thread.unref();
    const end = () => {
      this.#idleThreads.delete(thread);
      void thread.terminate();
    };
    this.#idleThreads.set(thread, setTimeout(end, this.#options.idleTimeMs).unref());
  }
}
