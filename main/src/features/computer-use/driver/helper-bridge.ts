import { once } from 'node:events';
import { pause } from '#main/core/async/pause.ts';
import type { Processes, RunningProcess } from '#main/core/processes/processes.ts';
import { parseJson } from '#shared/json/parse-json.ts';
import { areaLog } from '#shared/log/area-log.ts';
import { HelperError } from './computer-driver.ts';

const log = areaLog('COMPUTER_USE');

export type HelperAnswer = Record<string, unknown>;

export interface HelperBridge {
  /** Fails with a `HelperError`. */
  call(cmd: string, args?: object, timeoutMs?: number): Promise<HelperAnswer>;
  /** Resolves once the program has ended. */
  close(): Promise<void>;
}

const TIME_LIMIT_MS = 20_000;

/** After the program has exited, its last answers may still arrive within this time. */
const LAST_ANSWERS_MS = 200;

/** On a Mac the program gives the user's input method back a second after the last keys. */
const END_WITHIN_MS = 2_000;

/**
 * Exchanges lines of JSON with a helper program. The program is started by the first request, and again by the next
 * one if it has exited.
 */
export function createHelperBridge(path: string, processes: Pick<Processes, 'start'>): HelperBridge {
  let current: HelperProcess | undefined;
  let lastId = 0;
  const start = () => {
    const started = processes.start(path, [], { stdio: ['pipe', 'pipe', 'pipe'] });
    const helper = new HelperProcess(started, () => {
      if (current === helper) current = undefined;
    });
    return helper;
  };
  return {
    call(cmd, args = {}, timeoutMs = TIME_LIMIT_MS) {
      current ??= start();
      return current.request({ ...args, cmd, id: ++lastId }, timeoutMs);
    },
    close: async () => current?.end(),
  };
}

interface PendingRequest {
  cmd: string;
  timeoutMs: number;
  timer?: NodeJS.Timeout;
  resolve(answer: HelperAnswer): void;
  reject(error: HelperError): void;
}

class HelperProcess {
  readonly #started: Promise<RunningProcess>;
  readonly #forget: () => void;
  /** In the order in which they were sent. */
  readonly #pending = new Map<number, PendingRequest>();
  #unfinishedLine = '';
  /** The command whose timeout has killed the program. */
  #overdue: string | undefined;

  constructor(started: Promise<RunningProcess>, forget: () => void) {
    this.#started = started;
    this.#forget = forget;
    void this.#listen();
  }

  request(line: { id: number; cmd: string }, timeoutMs: number): Promise<HelperAnswer> {
    const { promise, resolve, reject } = Promise.withResolvers<HelperAnswer>();
    this.#pending.set(line.id, { cmd: line.cmd, timeoutMs, resolve, reject });
    this.#timeOldest();
    this.#started.then(
      ({ child }) => child.stdin?.write(`${JSON.stringify(line)}\n`),
      () => {},
    );
    return promise;
  }

  async end(): Promise<void> {
    this.#forget();
    const started = await this.#started.catch(() => undefined);
    started?.child.stdin?.end();
    const timer = setTimeout(() => this.kill(), END_WITHIN_MS);
    await started?.exited;
    clearTimeout(timer);
  }

  kill(): void {
    this.#forget();
    // Not its child processes, which are the applications that it has opened.
    this.#started.then(
      ({ child }) => child.kill('SIGKILL'),
      () => {},
    );
  }

  async #listen(): Promise<void> {
    try {
      const { child, exited } = await this.#started;
      child.stdin?.on('error', () => {});
      child.stderr?.resume();
      child.stdout?.setEncoding('utf8').on('data', (text: string) => this.#read(text));
      const outputEnd = once(child, 'close');
      await exited;
      this.#forget();
      await Promise.race([outputEnd, pause(LAST_ANSWERS_MS)]);
    } catch (error) {
      log.warn('보조 실행 파일 시작 실패', error);
    }
    this.#forget();
    const reason = this.#overdue ? `(앞 요청 ${this.#overdue}이 응답 시간을 넘겨 끝냄)` : '';
    for (const id of [...this.#pending.keys()]) {
      this.#take(id)?.reject(new HelperError('helper_exited', `보조 실행 파일이 종료됨${reason}`));
    }
  }

  #read(text: string): void {
    const lines = (this.#unfinishedLine + text).split('\n');
    this.#unfinishedLine = lines.pop() ?? '';
    for (const line of lines) this.#settle(parseJson(line) as HelperAnswer | undefined);
  }

  #settle(answer: HelperAnswer | undefined): void {
    const request = this.#take(Number(answer?.id));
    if (!answer || !request) return;
    this.#timeOldest();
    const { error } = answer;
    if (!error) {
      request.resolve(answer);
      return;
    }
    const { code, message } = error as { code?: string; message?: string };
    request.reject(new HelperError(code || 'failed', message || 'helper error'));
  }

  #take(id: number): PendingRequest | undefined {
    const request = this.#pending.get(id);
    this.#pending.delete(id);
    clearTimeout(request?.timer);
    return request;
  }

  /** Only the oldest request has a running time limit, because the program handles one after the other. */
  #timeOldest(): void {
    const [oldest] = this.#pending;
    if (!oldest || this.#overdue) return;
    const [id, request] = oldest;
    request.timer ??= setTimeout(() => this.#giveUp(id), request.timeoutMs);
  }

  #giveUp(id: number): void {
    const request = this.#take(id);
    if (!request) return;
    this.#overdue = request.cmd;
    this.kill();
    request.reject(new HelperError('timeout', `보조 실행 파일 응답 시간 초과: ${request.cmd}`));
  }
}
