/** The first part that differs decides. A part that is no number, as in 2.0.0-beta, equals every other. */
export function isNewerVersion(candidate: string, current: string): boolean {
  const candidateParts = candidate.split('.').map(Number);
  const currentParts = current.split('.').map(Number);
  for (let index = 0; index < Math.max(candidateParts.length, currentParts.length); index += 1) {
    const difference = (candidateParts[index] ?? 0) - (currentParts[index] ?? 0);
    if (difference) return difference > 0;
  }
  return false;
}
