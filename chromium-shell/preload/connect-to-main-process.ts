import type { Input } from 'electron';
import type { KeyAnswer, KeyQuestion, PageMessage } from './messages.ts';

export interface KeyQuestionOptions {
  address: string;
  secret: string;
}

/**
 * What the scripts in a page's preload world say to the main process. They receive this function as text, so it uses
 * nothing outside itself.
 */
export function connectToMainProcess({ address, secret }: KeyQuestionOptions) {
  const world = globalThis as unknown as { tellMainProcess(message: string): void };
  /** By the policy of a document that comes from elsewhere. */
  let isForbiddenToAsk = false;

  function tell(message: PageMessage): void {
    world.tellMainProcess(JSON.stringify({ ...message, url: location.href }));
  }

  /** The main process writes its answer while the page stands still. Keys that are pressed meanwhile write nothing. */
  function askFilePath(_file: File): string {
    const answer = { text: '' };
    tell({ type: 'ask-file-path' });
    // biome-ignore lint/suspicious/noDebugger: this is what makes the page stand still
    debugger;
    return answer.text;
  }

  /** The page waits for the answer as for any other request, and what the user does meanwhile comes after it. */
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
