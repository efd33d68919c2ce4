import type { Region } from '#shared/service-api/conversations.ts';

/** Where a region comes to lie when its page is turned clockwise by so many degrees. */
export function rotateRegion(region: Region, degrees: number): Region {
  let { x, y, width, height } = region;
  for (let turned = 0; turned < degrees; turned += 90) {
    [x, y, width, height] = [1 - y - height, x, height, width];
  }
  return { x, y, width, height };
}
