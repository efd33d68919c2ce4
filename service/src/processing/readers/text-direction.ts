/** The direction of a text on its page. Pages can be rotated, and so can single texts. */
export interface Direction {
  /** Of a vector with the length 1. */
  x: number;
  y: number;
}

/**
 * Converts a point from the coordinates of the page, whose y axis points up, to those of a text, which run along its lines
 * and down across them. The function is its own inverse.
 */
export function turn(direction: Direction, [x, y]: readonly [number, number]): [number, number] {
  return [direction.x * x + direction.y * y, direction.y * x - direction.x * y];
}

/** The direction of most letters. */
export function mainDirection(texts: readonly { text: string; direction: Direction }[]): Direction {
  const lengths = new Map<string, { direction: Direction; length: number }>();
  for (const { text, direction } of texts) {
    const key = `${Math.round(direction.x)} ${Math.round(direction.y)}`;
    lengths.set(key, { direction, length: (lengths.get(key)?.length ?? 0) + text.length });
  }
  const [most] = [...lengths.values()].sort((one, other) => other.length - one.length);
  return most?.direction ?? { x: 1, y: 0 };
}
