/** How pages follow each other, in the order in which the PDF library counts it. */
export const SCROLLINGS = ['vertical', 'horizontal', 'wrapped', 'page'] as const;
export type Scrolling = (typeof SCROLLINGS)[number];

/** Which pages lie side by side as in an open book: none, or pairs that begin with an odd or an even one. */
export const SPREADS = ['none', 'odd', 'even'] as const;
export type Spread = (typeof SPREADS)[number];

/** What dragging does: it selects text, or moves the pages. */
export type CursorTool = 'select' | 'hand';
