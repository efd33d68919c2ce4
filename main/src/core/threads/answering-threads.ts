import type { Worker } from 'node:worker_threads';

export interface AnsweringThreadsOptions {
  start: () => Worker;
  /** How long a thread waits for another question. */
  idleTimeMs: number;
  /** What a question fails with whose thread ended without an answer. */
  toExitError: (exitCode: number) => Error;
}

/**
 * Answers each question in a thread of its own, so that none waits for another and the main thread for
 * none. Questions come in rows and starting a thread takes its time, so threads are kept for a while.
 */
export class AnsweringThreads<Question, Answer> {
  readonly #options: AnsweringThreadsOptions;
  readonly #idleThreads = new Map<Worker, NodeJS.Timeout>();

  constructor(options: AnsweringThreadsOptions) {
    this.#options = options;
  }

  /** A long answer may come in parts: `isLast` gets each of them at once and tells whether it ends the answer. */
  async ask(question: Question, isLast: (part: Answer) => boolean = () => true): Promise<Answer> {
    const thread = this.#takeIdleThread() ?? this.#startThread();
    try {
      const answer = await this.#answerOf(thread, question, isLast);
      this.#keepForNextQuestion(thread);
      return answer;
    } catch (error) {
      // A question that never reached it leaves the thread waiting.
      void thread.terminate();
      throw error;
    }
  }

  async #answerOf(thread: Worker, question: Question, isLast: (part: Answer) => boolean): Promise<Answer> {
    const { promise: answer, resolve, reject } = Promise.withResolvers<Answer>();
    const take = (part: Answer) => {
      if (isLast(part)) resolve(part);
    };
    const endWithoutAnswer = (exitCode: number) => reject(this.#options.toExitError(exitCode));
    thread.on('message', take).on('error', reject).on('exit', endWithoutAnswer);
    try {
      thread.postMessage(question);
      return await answer;
    } finally {
      thread.off('message', take).off('error', reject).off('exit', endWithoutAnswer);
    }
  }

  /** One that breaks down while nobody asks it anything would otherwise end the process. */
  #startThread(): Worker {
    const thread = this.#options.start();
    const forget = () => this.#forget(thread);
    return thread.on('error', forget).on('exit', forget);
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
