import { type IpcMain, type IpcMainInvokeEvent, ipcMain, type WebContents } from 'electron';
import { messageOf } from '#shared/errors/describe-error.ts';
import { codeOfError } from '#shared/errors/error-text.ts';
import { type IpcResult, ipcChannel } from '#shared/ipc/contract.ts';
import { areaLog } from '#shared/log/area-log.ts';
import type { IpcHandlerSet } from './bind-handlers.ts';
import { isTrustedSender } from './trusted-sender.ts';

const log = areaLog('IPC');
const errors = areaLog('ERROR IPC');

export interface CallingPages {
  /** Whether the page's type of window has this method. */
  mayCall(page: WebContents, namespace: string, method: string): boolean;
}

/** Registers handlers for the methods of the message contract. */
export class IpcRegistrar {
  readonly #pages: CallingPages;
  readonly #messages: Pick<IpcMain, 'handle'>;
  /** Converts an error to the text that users see. */
  #textOf: (error: unknown) => string = messageOf;

  constructor(pages: CallingPages, messages: Pick<IpcMain, 'handle'> = ipcMain) {
    this.#pages = pages;
    this.#messages = messages;
  }

  /** Logs and skips namespaces that can't be registered. */
  autoRegisterAllIPCs(handlerSets: readonly IpcHandlerSet[], textOf: (error: unknown) => string): void {
    this.#textOf = textOf;
    log.info('핸들러 자동 등록 시작');
    const registered: string[] = [];
    for (const { contract, handlers } of handlerSets) {
      try {
        this.registerIPCInstance(handlers, contract.name, contract.methods);
        registered.push(contract.name);
      } catch (error) {
        errors.error(`자동 등록 실패: ${contract.name}`, error);
      }
    }
    log.info(`등록된 네임스페이스: ${registered.join(', ')}`);
    log.info('모든 핸들러 등록 완료');
  }

  registerIPCInstance(handlers: object, namespace: string, methods: readonly string[]): void {
    for (const method of methods) {
      const channel = ipcChannel(namespace, method);
      this.#messages.handle(channel, (event, ...args) =>
        isTrustedSender(event) && this.#pages.mayCall(event.sender, namespace, method)
          ? this.#answer(handlers, method, channel, args, event)
          : refuse(channel),
      );
    }
  }

  async #answer(
    handlers: object,
    method: string,
    channel: string,
    args: unknown[],
    event: IpcMainInvokeEvent,
  ): Promise<IpcResult<unknown>> {
    const operations = handlers as Record<string, ((...args: unknown[]) => unknown) | undefined>;
    if (!operations[method]) {
      errors.error(`메서드가 존재하지 않음: ${channel}`);
      return { ok: false, error: `메서드가 존재하지 않음: ${method}` };
    }
    try {
      return { ok: true, data: await operations[method](event, ...args) };
    } catch (error) {
      log.error(`IPC 핸들러 에러 [${channel}]:`, error);
      const code = codeOfError(error);
      return { ok: false, error: this.#textOf(error), ...(code && { code }) };
    }
  }
}

function refuse(channel: string): IpcResult<never> {
  errors.error(`허용되지 않은 페이지의 호출: ${channel}`);
  return { ok: false, error: '허용되지 않은 페이지의 호출입니다.' };
}
