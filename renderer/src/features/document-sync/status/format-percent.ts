/** Never "0%" once something is done, and never "100%" before everything is. */
export function formatPercent(completed: number, total: number): string {
  if (total <= 0 || completed <= 0) return '0%';
  if (completed >= total) return '100%';
  const share = (completed / total) * 100;
  return share < 1 ? `${share.toFixed(1)}%` : `${Math.floor(share)}%`;
}
