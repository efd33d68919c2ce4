/** In the order in which styles count them. */
const NAMES = [
  'lt1',
  'dk1',
  'lt2',
  'dk2',
  ...[1, 2, 3, 4, 5, 6].map((n) => `accent${n}`),
  'hlink',
  'folHlink',
];

/** The colours of a workbook's theme, as six hex digits. */
export function themeColoursIn(themeXml: string): (string | undefined)[] {
  return NAMES.map(
    (name) =>
      new RegExp(`<a:${name}>\\s*<a:(?:srgbClr\\s+val|sysClr[^>]*\\slastClr)="([0-9a-fA-F]{6})"`).exec(
        themeXml,
      )?.[1],
  );
}

/** Lighter for a tint above 0, darker below. */
export function tinted(colour: string, tint = 0): string {
  const channels = colour.match(/../g) ?? [];
  return channels
    .map((channel) => {
      const value = Number.parseInt(channel, 16);
      const shifted = tint > 0 ? value + (255 - value) * tint : value * (1 + tint);
      return Math.round(shifted).toString(16).padStart(2, '0');
    })
    .join('');
}
