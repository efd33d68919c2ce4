import type { Region } from '../../service-api/conversations.ts';

/** Joins the regions of the words in a line, so that it is marked in one piece. */
export function joinLines(regions: readonly Region[]): Region[] {
  const lines: Region[] = [];
  for (const region of regions) {
    const line = lines.at(-1);
    if (!line || !continuesLine(line, region)) {
      lines.push({ ...region });
      continue;
    }
    const bottom = Math.max(line.y + line.height, region.y + region.height);
    line.width = region.x + region.width - line.x;
    line.y = Math.min(line.y, region.y);
    line.height = bottom - line.y;
  }
  return lines;
}

function continuesLine(line: Region, next: Region): boolean {
  const overlap = Math.min(line.y + line.height, next.y + next.height) - Math.max(line.y, next.y);
  const gap = next.x - (line.x + line.width);
  return overlap > next.height / 2 && gap > -next.height && gap < next.height * 2;
}
