import { useLayoutEffect } from 'react';

/**
 * Hides the page until its first fonts are there: text takes other measures without them, and everything
 * beside it would jump. Stands once in every page.
 */
export function FontCurtain() {
  useLayoutEffect(() => {
    const { body, fonts } = document;
    body.style.opacity = '0';
    // Only the layout asks for the fonts.
    body.getBoundingClientRect();
    void fonts.ready.then(() => body.style.removeProperty('opacity'));
  }, []);
  return null;
}
