import type { Rectangle } from 'electron';

/** The size of maximised windows without a display. */
export const headlessScreen: Rectangle = { x: 0, y: 0, width: 1440, height: 900 };
