import { loadMathRendering } from '#renderer/features/markdown/math-rendering.ts';
import { MessageList } from './conversation-body.tsx';

/** The fonts that most formulas use. A dozen others are needed rarely. */
const formulaFonts = ['1em KaTeX_Main', 'italic 1em KaTeX_Math', '1em KaTeX_Size1', '1em KaTeX_Size2'];

/**
 * Loads the code and fonts for answers and formulas while the page is idle. Loaded on demand, they would delay the
 * first formula and change the layout in the middle of an answer.
 */
export function prepareForAnswers(): () => void {
  const request = requestIdleCallback(async () => {
    await MessageList.preload();
    // If this fails, it is loaded again when it is needed.
    await loadMathRendering().catch(() => {});
    for (const font of formulaFonts) document.fonts.load(font).catch(() => {});
  });
  return () => cancelIdleCallback(request);
}
