/** Korean words are often spaced out to fill their cell. */
const summary =
  /^(?:총?\s*합\s*계|[총소누]\s*계|총\s*액|계|평\s*균|(?:grand |sub)?-?totals?|sum|average)(?!\p{L})/iu;

/** Whether a row sums up others, which would count twice with it. */
export function isSummaryRow(row: readonly string[]): boolean {
  return summary.test(row.find(Boolean)?.trim() ?? '');
}
