let context: OffscreenCanvasRenderingContext2D | null | undefined;

/** How wide a text would be beside others in a font of this kind. */
export function measureText(text: string, fontFamily: string): number {
  context ??= new OffscreenCanvas(1, 1).getContext('2d');
  if (!context) return text.length;
  context.font = `100px ${fontFamily}`;
  return context.measureText(text).width;
}
