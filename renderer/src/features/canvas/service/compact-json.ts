/** Splits HTML into its pictures and blocks. */
const PARTS = /(<img [^>]*>)|(?=<(?:p|h[1-6]|li|pre|tr)[ >])/;

/** JSON for records that contain similar HTML texts. Parts that occur several times are stored once. */
export function toCompactJson(record: unknown): string {
  const parts = new Map<string, number>();
  const numberOf = (part: string) => {
    const number = parts.get(part) ?? parts.size;
    parts.set(part, number);
    return number;
  };
  const value = JSON.stringify(record, (_key, field) =>
    typeof field === 'string' ? field.split(PARTS).filter(Boolean).map(numberOf).join(' ') : field,
  );
  return JSON.stringify({ parts: [...parts.keys()], value });
}

export function fromCompactJson(json: string): unknown {
  const { parts, value } = JSON.parse(json) as { parts: string[]; value: string };
  const textOf = (numbers: string) =>
    numbers
      .split(' ')
      .map((number) => parts[Number(number)])
      .join('');
  return JSON.parse(value, (_key, field) => (typeof field === 'string' && field ? textOf(field) : field));
}
