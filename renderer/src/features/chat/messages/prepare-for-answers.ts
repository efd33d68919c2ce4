import { loadMathRendering } from '#renderer/features/markdown/math-rendering.ts';
import { MessageList } from './conversation-body.tsx';

/** The fonts of most formulas; what only some need is a dozen more. */
const formulaFonts = ['1em KaTeX_Main', 'italic 1em KaTeX_Math', '1em KaTeX_Size1', '1em KaTeX_Size2'];

/**
 * Brings what answers may need as soon as the page has nothing else to do: what draws them and their formulas, and the
 * fonts of these. Otherwise each would come with the first sign that it is for, and the whole page would be laid out
 * anew in the middle of an answer.
 */
export function prepareForAnswers(): () => void {
  const request = requestIdleCallback(async () => {
    await MessageList.preload();
    // What fails is asked for again when it is needed.
    await loadMathRendering().catch(() => {});
    for (const font of formulaFonts) document.fonts.load(font).catch(() => {});
  });
  return () => cancelIdleCallback(request);
}
