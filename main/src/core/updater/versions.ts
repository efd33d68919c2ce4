/** Compares part by part. Parts that aren't numbers, as in 2.0.0-beta, count as equal. */
export function isNewerVersion(candidate: string, current: string): boolean {
  const candidateParts = candidate.split('.').map(Number);
  const currentParts = current.split('.').map(Number);
  for (let index = 0; index < Math.max(candidateParts.length, currentParts.length); index += 1) {
    const difference = (candidateParts[index] ?? 0) - (currentParts[index] ?? 0);
    if (difference) return difference > 0;
  }
  return false;
}
