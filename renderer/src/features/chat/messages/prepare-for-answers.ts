import { loadMathRendering } from '#renderer/features/markdown/math-rendering.ts';
import { MessageList } from './conversation-body.tsx';

/**
 * Brings what answers may need as soon as the page has nothing else to do: what draws them and their formulas, and the
 * parts of the fonts that no text has needed yet. Otherwise each part would come with the first letter that it is for,
 * and the whole page would be laid out anew in the middle of an answer.
 */
export function prepareForAnswers(): () => void {
  const request = requestIdleCallback(async () => {
    await MessageList.preload();
    // What fails is asked for again when it is needed.
    await loadMathRendering().catch(() => {});
    for (const face of document.fonts) face.load().catch(() => {});
  });
  return () => cancelIdleCallback(request);
}
