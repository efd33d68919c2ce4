import type { Rectangle } from 'electron';

/** What a maximised window fills where there is no display. */
export const headlessScreen: Rectangle = { x: 0, y: 0, width: 1440, height: 900 };
