/** Values that could load or run something. */
const unsafeCssPattern = /(?:url|expression|var)\s*\(|javascript:|behavior\s*:/i;

/**
 * Other names, such as "orange", are rejected, since nothing else in `normalizeCellColor` accepts
 * words.
 */
const namedCellColors: Readonly<Record<string, string>> = {
  black: '#000000',
  blue: '#0000ff',
  gray: '#808080',
  grey: '#808080',
  green: '#008000',
  red: '#ff0000',
  transparent: 'transparent',
  white: '#ffffff',
  yellow: '#ffff00',
};

/**
 * Three digits can still exceed 255, which `normalizeCellColor` checks afterwards.
 */
const rgbPattern = /^rgb\s*\(\s*(\d{1,3})\s*,\s*(\d{1,3})\s*,\s*(\d{1,3})\s*\)$/;
/** Alpha is dropped. "rgba(0, 0, 0, 0)" doesn't match, since it would become black. */
const rgbaPattern = /^rgba\s*\(\s*(\d{1,3})\s*,\s*(\d{1,3})\s*,\s*(\d{1,3})\s*,\s*(?:1|1\.0|0?\.\d+)\s*\)$/;

/** The style properties of cells that a canvas keeps, in the order in which they are written. */
const cellStyleProperties = {
  backgroundColor: ['background-color', normalizeCellColor],
  fontWeight: ['font-weight', normalizeFontWeight],
  fontStyle: ['font-style', (value: string) => (value === 'italic' ? value : null)],
  textDecoration: ['text-decoration', normalizeDecoration],
  width: ['width', normalizeCssLength],
  minWidth: ['min-width', normalizeCssLength],
  height: ['height', normalizeCssLength],
  border: ['border', normalizeCssBorder],
  borderTop: ['border-top', normalizeCssBorder],
  borderRight: ['border-right', normalizeCssBorder],
  borderBottom: ['border-bottom', normalizeCssBorder],
  borderLeft: ['border-left', normalizeCssBorder],
} as const satisfies Record<string, readonly [property: string, normalize: (value: string) => string | null]>;

export type CellStyleKey = keyof typeof cellStyleProperties;
/**
 * A missing key means that the cell doesn't set the property. `styleOf` never stores an empty
 * value, and returns null instead of an empty object.
 */
export type CellStyle = Readonly<Partial<Record<CellStyleKey, string>>>;

const allKeys = Object.keys(cellStyleProperties) as CellStyleKey[];

/** Reads the declarations of a cell's inline style. */
export function parseCellStyle(style: string): CellStyle | null {
  // The style is read twice: as written, for borders, and by the browser, which also resolves
  // shorthands. So "background: red" arrives as a background color and becomes "#ff0000".
  const written = readDeclarations(style);
  const { style: understood } = document.createElement('td');
  understood.cssText = style;
  return styleOf((key) => {
    const [property] = cellStyleProperties[key];
    // Browsers rewrite borders, and derive sides from "border" that nobody has set. So borders are read as written.
    const isBorder = property.startsWith('border');
    return normalize(key, isBorder ? written.get(property) : understood.getPropertyValue(property));
  });
}

export function readDeclarations(style: string): Map<string, string> {
  // Splits at the first colon only, so that a value can contain more of them. If a property occurs
  // twice, the later one wins.
  const declarations = style.split(';').map((declaration) => declaration.split(/:(.*)/s, 2));
  return new Map(
    declarations.map(([property = '', value = '']) => [property.trim().toLowerCase(), value.trim()]),
  );
}

/** Leaves out the font weight, since the text of bold cells has bold marks. */
export function renderCellStyle(style: CellStyle | null): string {
  return cellStyleKeys(style)
    .filter((key) => key !== 'fontWeight')
    .flatMap((key) => {
      // Values are checked again when written, so an invalid one in the style is left out here
      // too.
      const value = normalize(key, style?.[key]);
      return value ? `${cellStyleProperties[key][0]}: ${value}` : [];
    })
    .join('; ');
}

/** Returns a copy with the value, or without the key if the value is empty or invalid. */
export function setCellStyleValue(
  style: CellStyle | null,
  key: CellStyleKey,
  value: string | null,
): CellStyle | null {
  // Only the new value is normalized; the others are copied. Removing the last one gives null.
  return styleOf((each) => (each === key ? normalize(key, value) : style?.[each]));
}

export function getCellStyleValue(style: CellStyle | null, key: CellStyleKey): string | null {
  return style?.[key] || null;
}

export function cellStyleKeys(style: CellStyle | null): CellStyleKey[] {
  return allKeys.filter((key) => style?.[key]);
}

/**
 * Goes through the keys in their fixed order, so styles with the same values list them alike,
 * whatever order they were set in.
 */
function styleOf(read: (key: CellStyleKey) => string | null | undefined): CellStyle | null {
  const entries = allKeys.map((key) => [key, read(key)] as const).filter(([, value]) => value);
  return entries.length > 0 ? Object.fromEntries(entries) : null;
}

function normalize(key: CellStyleKey, value: string | null | undefined): string | null {
  // Normalizers get trimmed text that wasn't empty before. The one for the font style relies on
  // the trimming, as it compares the whole value.
  return value ? cellStyleProperties[key][1](value.trim()) : null;
}

export function normalizeCellColor(value: string): string | null {
  const color = value.trim().toLowerCase();
  if (unsafeCssPattern.test(color)) return null;
  // A plain lookup would also find inherited members, such as "constructor".
  const named = Object.hasOwn(namedCellColors, color) ? namedCellColors[color] : undefined;
  if (named) return named;
  if (/^#[0-9a-f]{6}$/.test(color)) return color;
  // Doubles each digit: "#0af" becomes "#00aaff".
  if (/^#[0-9a-f]{3}$/.test(color)) return color.replace(/[0-9a-f]/g, '$&$&');
  // Both patterns capture just the three colors, so "rgba(255, 0, 10, 0.5)" gives 255, 0 and 10,
  // and then "#ff000a". Padding keeps the zero of "0a".
  const channels = (rgbPattern.exec(color) ?? rgbaPattern.exec(color))?.slice(1).map(Number);
  if (!channels || channels.some((channel) => channel > 255)) return null;
  return `#${channels.map((channel) => channel.toString(16).padStart(2, '0')).join('')}`;
}

export function normalizeFontWeight(value: string): string | null {
  const weight = value.trim().toLowerCase();
  if (weight === 'bold') return '700';
  if (weight === 'normal') return '400';
  // Accepts whole hundreds from 100 to 900. "450" and "bolder" give null.
  return /^[1-9]00$/.test(weight) ? weight : null;
}

function normalizeDecoration(value: string): string | null {
  // The value may also name a color or a line style: "underline dotted red" becomes "underline".
  // If both lines occur, "line-through" wins, being first in the list.
  return ['line-through', 'underline'].find((line) => value.includes(line)) ?? null;
}

export function normalizeCssLength(value: string): string | null {
  const length = value.trim().toLowerCase();
  // Zero is the only number allowed without a unit. "12.5px" passes, but "12", ".5em" and "-3px"
  // don't.
  return /^(?:0|\d+(?:\.\d+)?(?:px|%|em|rem|pt))$/.test(length) ? length : null;
}

export function normalizeCssBorder(value: string): string | null {
  const border = value.trim().replace(/\s+/g, ' ');
  if (border === '' || border.length > 80 || unsafeCssPattern.test(border)) return null;
  // Allows "1px solid rgb(0, 0, 0)", but no quotes, colons, semicolons or slashes, any of which
  // rejects the whole border. Letter case is kept.
  return /^[\w\s#(),.%-]+$/.test(border) ? border : null;
}
