/** A number as people write it into tables: "£1,200.50", "12400원", "18.2 t". */
export interface Quantity {
  value: number;
  before: string;
  after: string;
  decimals: number;
}

/** Korean accounts write "△500" for an amount below zero. */
const quantity =
  /^(?<before>[\p{Sc}+]?\s?|[A-Z]{3}\s)(?<minus>[-−–△]?)(?<before2>\p{Sc}?)(?<digits>\d{1,3}(?:,\d{3})+|\d+)(?:\.(?<decimals>\d+))?(?<after>\s?(?:%|[\p{L}²³㎡/]{1,8}))?$/u;

const myriads =
  /^(?:(?<hundredMillions>\d[\d,]*)억)?\s?(?:(?<thousands>\d)천\s?)?(?<tenThousands>\d[\d,]*)?(?<isTenThousands>만)?\s?원$/;

/** "28억 4천만 원". */
function readMyriads(cell: string): number | undefined {
  const { hundredMillions, thousands, tenThousands, isTenThousands } = myriads.exec(cell)?.groups ?? {};
  if (!hundredMillions && !thousands && !isTenThousands) return undefined;
  const number = (digits = '0') => Number(digits.replaceAll(',', ''));
  const rest = 1000 * number(thousands) + number(tenThousands);
  return 1e8 * number(hundredMillions) + (isTenThousands ? 1e4 : 1) * rest;
}

/** Undefined for whatever is more or less than one number, such as a date or "2 h 40 min". */
export function readQuantity(cell: string): Quantity | undefined {
  const inWon = readMyriads(cell.trim());
  if (inWon !== undefined) return { value: inWon, before: '', after: '원', decimals: 0 };
  const groups = quantity.exec(cell.trim())?.groups;
  if (!groups) return undefined;
  const { before = '', minus, before2 = '', digits = '', decimals = '', after = '' } = groups;
  const size = Number(`${digits.replaceAll(',', '')}.${decimals || 0}`);
  return { value: minus ? -size : size, before: before + before2, after, decimals: decimals.length };
}

export function unitOf({ before, after }: Quantity): string {
  return `${before.replace('+', '').trim()} ${after.trim()}`.trim();
}

export function isMoney(quantity?: Quantity): boolean {
  return quantity !== undefined && /\p{Sc}|원|[A-Z]{3}/u.test(quantity.before + quantity.after);
}

/** The value as the cells of its column write theirs, which have at least and at most so many decimals. */
export function writeQuantity(
  value: number,
  like: Quantity,
  decimals: { least: number; most: number },
): string {
  const { before, after } = like;
  // Amounts of money have all their digits or none.
  const hasCents = before.trim() !== '' && (like.decimals > 0 || !Number.isInteger(value));
  const size = Math.abs(value).toLocaleString('en', {
    minimumFractionDigits: hasCents ? Math.min(decimals.most, 2) : decimals.least,
    maximumFractionDigits: decimals.most,
  });
  return `${value < 0 ? '-' : ''}${before}${size}${after}`;
}
