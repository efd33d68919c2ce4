import type { PageMessage, PageQuestion } from './messages.ts';

/**
 * What the scripts in a page's preload world say to the main process. They receive this function as text, so it uses
 * nothing outside itself.
 */
export function connectToMainProcess() {
  const world = globalThis as unknown as { tellMainProcess(message: string): void };

  function tell(message: PageMessage): void {
    world.tellMainProcess(JSON.stringify({ ...message, url: location.href }));
  }

  /** The main process writes its answer while the page stands still. */
  function ask(question: PageQuestion, _subject?: unknown): string {
    const answer = { text: '' };
    tell(question);
    // biome-ignore lint/suspicious/noDebugger: this is what makes the page stand still
    debugger;
    return answer.text;
  }

  return { tell, ask };
}
