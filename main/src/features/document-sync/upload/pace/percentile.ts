/** The smallest value that so many percent of the values do not exceed; 0 without values. */
export function percentile(values: readonly number[], percent: number): number {
  const position = Math.max(1, Math.ceil((percent / 100) * values.length));
  return values.toSorted((a, b) => a - b)[position - 1] ?? 0;
}
