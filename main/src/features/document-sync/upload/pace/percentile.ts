/** The smallest value that so many percent of the values do not exceed; 0 without values. */
export function percentile(ascendingValues: ArrayLike<number>, percent: number): number {
  const position = Math.max(1, Math.ceil((percent / 100) * ascendingValues.length));
  return ascendingValues[position - 1] ?? 0;
}

export function toAscending(values: Iterable<number>): ArrayLike<number> {
  return Float64Array.from(values).sort();
}
