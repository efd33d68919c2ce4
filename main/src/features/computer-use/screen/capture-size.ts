import type { Rectangle } from 'electron';

const MOST_PIXELS_WIDE = 1920;
const MOST_PIXELS = 2_500_000;

/** The size of a screenshot: large enough to read the text, and small enough to send. */
export function captureSize(frame: Pick<Rectangle, 'width' | 'height'>): { width: number; height: number } {
  const width = Math.min(frame.width, MOST_PIXELS_WIDE);
  const height = Math.round((frame.height * width) / frame.width);
  const excess = (width * height) / MOST_PIXELS;
  if (excess <= 1) return { width, height };
  const scale = Math.sqrt(1 / excess);
  return { width: Math.floor(width * scale), height: Math.floor(height * scale) };
}
