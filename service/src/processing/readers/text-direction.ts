/** Where the lines of a text run to on its page: pages can be shown turned, and texts can stand on their side. */
export interface Direction {
  /** A vector as long as 1. */
  x: number;
  y: number;
}

/**
 * From the coordinates of the page, which count upwards, to those along the lines of a text and down from them. The
 * same calculation leads back.
 */
export function turn(direction: Direction, [x, y]: readonly [number, number]): [number, number] {
  return [direction.x * x + direction.y * y, direction.y * x - direction.x * y];
}

/** The one that most letters of a page have. */
export function mainDirection(texts: readonly { text: string; direction: Direction }[]): Direction {
  const lengths = new Map<string, { direction: Direction; length: number }>();
  for (const { text, direction } of texts) {
    const key = `${Math.round(direction.x)} ${Math.round(direction.y)}`;
    lengths.set(key, { direction, length: (lengths.get(key)?.length ?? 0) + text.length });
  }
  const [most] = [...lengths.values()].sort((one, other) => other.length - one.length);
  return most?.direction ?? { x: 1, y: 0 };
}
