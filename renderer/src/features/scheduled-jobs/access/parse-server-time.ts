/** Times without a time zone are UTC. Returns undefined for an invalid time. */
export function parseServerTime(text: string | null | undefined): Date | undefined {
  if (!text) return undefined;
  const hasZone = /(?:z|[+-]\d{2}:?\d{2})$/i.test(text);
  const time = new Date(hasZone ? text : `${text}Z`);
  return Number.isNaN(time.getTime()) ? undefined : time;
}
