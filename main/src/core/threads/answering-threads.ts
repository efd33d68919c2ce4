import type { Worker } from 'node:worker_threads';

export interface AnsweringThreadsOptions {
  start: () => Worker;
  /** How long the last thread waits for another question. */
  idleTimeMs: number;
  /** What a question fails with whose thread ended without an answer. */
  toExitError: (exitCode: number) => Error;
}

/**
 * Answers each question in a thread of its own, so that none waits for another and the main thread for
 * none. Questions come in rows and starting a thread takes its time, so the last one is kept for a while.
 */
export class AnsweringThreads<Question, Message> {
  readonly #options: AnsweringThreadsOptions;
  #idleThread: Worker | undefined;
  #idleTimer: NodeJS.Timeout | undefined;

  constructor(options: AnsweringThreadsOptions) {
    this.#options = options;
  }

  /** All messages of the answer; a single one unless told which is the last. */
  async ask(question: Question, isLast: (message: Message) => boolean = () => true): Promise<Message[]> {
    const thread = this.#takeIdleThread() ?? this.#options.start();
    const messages = await this.#answerOf(thread, question, isLast);
    this.#keepForNextQuestion(thread);
    return messages;
  }

  async #answerOf(
    thread: Worker,
    question: Question,
    isLast: (message: Message) => boolean,
  ): Promise<Message[]> {
    const { promise: answer, resolve, reject } = Promise.withResolvers<Message[]>();
    const messages: Message[] = [];
    const receive = (message: Message) => {
      messages.push(message);
      if (isLast(message)) resolve(messages);
    };
    const endWithoutAnswer = (exitCode: number) => reject(this.#options.toExitError(exitCode));
    thread.on('message', receive).on('error', reject).on('exit', endWithoutAnswer);
    thread.postMessage(question);
    try {
      return await answer;
    } finally {
      thread.off('message', receive).off('error', reject).off('exit', endWithoutAnswer);
    }
  }

  #takeIdleThread(): Worker | undefined {
    const thread = this.#idleThread;
    this.#idleThread = undefined;
    clearTimeout(this.#idleTimer);
    thread?.ref();
    return thread;
  }

  #keepForNextQuestion(thread: Worker): void {
    void this.#takeIdleThread()?.terminate();
    thread.unref();
    this.#idleThread = thread;
    this.#idleTimer = setTimeout(() => this.#takeIdleThread()?.terminate(), this.#options.idleTimeMs).unref();
  }
}
