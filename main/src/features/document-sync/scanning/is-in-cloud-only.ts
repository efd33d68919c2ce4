import type { Stats } from 'node:fs';

/** File systems may store very small files without using a block. */
const MAX_EMBEDDED_BYTES = 4096;

/** Files of a cloud folder occupy no blocks until reading them has downloaded them. */
export function isInCloudOnly({ size, blocks }: Pick<Stats, 'size' | 'blocks'>): boolean {
  return blocks === 0 && size > MAX_EMBEDDED_BYTES;
}
