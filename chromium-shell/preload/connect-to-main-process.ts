import type { Input } from 'electron';
import type { KeyAnswer, KeyQuestion, PageMessage } from './messages.ts';

export interface KeyQuestionOptions {
  address: string;
  secret: string;
}

/**
 * Sends messages from the preload context of a page to the main process. Serialised into the page, so it must
 * not refer to anything outside the function.
 */
export function connectToMainProcess({ address, secret }: KeyQuestionOptions) {
  const world = globalThis as unknown as { tellMainProcess(message: string): void };
  /** Blocked by the security policy of a foreign document. */
  let isForbiddenToAsk = false;

  function tell(message: PageMessage): void {
    world.tellMainProcess(JSON.stringify({ ...message, url: location.href }));
  }

  /**
   * Pauses the page at a breakpoint, where the main process writes the answer. Keys pressed in the meantime
   * are ignored.
   */
  function askFilePath(_file: File): string {
    const answer = { text: '' };
    tell({ type: 'ask-file-path' });
    // biome-ignore lint/suspicious/noDebugger: this is what makes the page stand still
    debugger;
    return answer.text;
  }

  /** Uses a synchronous request, so that the key event waits for the answer. */
  function askAboutKey(input: Input): KeyAnswer {
    if (!isForbiddenToAsk) {
      const request = new XMLHttpRequest();
      try {
        request.open('POST', address, false);
        request.send(JSON.stringify({ secret, input } satisfies KeyQuestion));
        return request.responseText as KeyAnswer;
      } catch {
        isForbiddenToAsk = true;
      }
    }
    tell({ type: 'input', input });
    return 'allowed';
  }

  return { tell, askFilePath, askAboutKey };
}
