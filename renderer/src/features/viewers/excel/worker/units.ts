const PIXELS_PER_CHARACTER = 7;
const DEFAULT_ROW_POINTS = 15;

export function charactersToPixels(characters: number): number {
  return Math.round(characters * PIXELS_PER_CHARACTER);
}

export function pointsToPixels(points: number | undefined): number | undefined {
  if (!points || !Number.isFinite(points) || points < 0) return undefined;
  return Math.max(1, Math.round((points * 96) / 72));
}

export function rowHeightToPixels(points: number | undefined): number {
  return pointsToPixels(points) ?? (pointsToPixels(DEFAULT_ROW_POINTS) as number);
}

/** About what a text takes in the grid's own font. */
export function textToPixels(text: string): number {
  const wide = text.match(/[\u1100-\uffdc]/g)?.length ?? 0;
  return Math.round(18 + 9.5 * (text.length - wide) + 15 * wide);
}
