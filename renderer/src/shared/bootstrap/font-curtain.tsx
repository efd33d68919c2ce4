import { useLayoutEffect } from 'react';

/**
 * Hides the page until its first fonts are there: text takes other measures without them, and everything
 * beside it would jump. Stands once in every page.
 */
export function FontCurtain() {
  useLayoutEffect(() => {
    const { body, fonts } = document;
    // A press would miss what moves under it.
    Object.assign(body.style, { opacity: '0', pointerEvents: 'none' });
    // Only the layout asks for the fonts.
    body.getBoundingClientRect();
    void fonts.ready.then(() => {
      for (const name of ['opacity', 'pointer-events']) body.style.removeProperty(name);
    });
  }, []);
  return null;
}
