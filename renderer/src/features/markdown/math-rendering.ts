import { useEffect, useState } from 'react';
import type { PluggableList } from 'unified';
import { areaLog } from '#shared/log/area-log.ts';

const log = areaLog('MarkdownRenderer');

/** What a formula can begin with, in any of the forms that the parser knows. */
const mayHoldMath = /\$|§|\\[([]|```\s*math|~~~\s*math/;

const none: PluggableList = [];
let mathRendering = none;

/** Draws formulas. It is large and most texts have none, so it comes when the first text with one does. */
export function useMathRendering(text: string): PluggableList {
  const [rendering, setRendering] = useState(mathRendering);
  const isMissing = rendering === none && mayHoldMath.test(text);

  useEffect(() => {
    if (!isMissing) return;
    let isWanted = true;
    loadMathRendering().then(
      (loaded) => isWanted && setRendering(loaded),
      // Until the next try formulas show as they are written.
      (error) => log.warn('수식 표시 준비 실패', error),
    );
    return () => {
      isWanted = false;
    };
  }, [isMissing]);

  return rendering;
}

/** Once is enough for all texts. */
export async function loadMathRendering(): Promise<PluggableList> {
  const { rehypeKatex } = await import('./katex.ts');
  mathRendering = [[rehypeKatex, { strict: 'ignore' }]];
  return mathRendering;
}
