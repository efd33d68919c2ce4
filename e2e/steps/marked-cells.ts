import type { Locator } from '@playwright/test';

/** Another canvas beside it shows nothing. */
export const CELLS = 'canvas >> visible=true';

/** Where the cited cells begin, as a part of the grid's height; nothing when none are in view. */
export function placeOfMark(pane: Locator): Promise<number | undefined> {
  return pane.locator(CELLS).evaluate((element) => {
    const { width, height } = element as HTMLCanvasElement;
    const context = (element as HTMLCanvasElement).getContext('2d');
    const column = context?.getImageData(Math.round(width / 3), 0, 1, height).data ?? [];
    const passage = getComputedStyle(document.documentElement)
      .getPropertyValue('--color-page-passage')
      .trim();
    for (let y = 0; y < height; y++) {
      const [red = 0, green = 0, blue = 0] = column.slice(4 * y, 4 * y + 3);
      const colour = `#${[red, green, blue].map((channel) => channel.toString(16).padStart(2, '0')).join('')}`;
      if (colour === passage) return y / height;
    }
  });
}
