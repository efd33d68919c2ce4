import type { Prompt } from '../server/types.ts';

/** In characters of results, some four of which make a token. */
const MOST_REMEMBERED = 60_000;

/**
 * Each step shows the page or window anew. In a long prompt only the latest state of each stays. A long page is read in
 * parts, of which the later ones have an offset: they belong to the state whose first part comes before them.
 */
export function forgetOldStates(prompt: Prompt): void {
  const parts = prompt.flatMap((message) => (message.role === 'system' ? [] : [...message.content]));
  const lengths = parts.map((part) =>
    part.type === 'tool-result' && part.output.type === 'text' ? part.output.value.length : 0,
  );
  if (lengths.reduce((sum, length) => sum + length, 0) < MOST_REMEMBERED) return;
  const laterParts = new Set(
    parts.flatMap((part) =>
      part.type === 'tool-call' && (part.input as { offset?: number }).offset ? part.toolCallId : [],
    ),
  );
  const seen = new Set<string>();
  for (const part of parts.toReversed()) {
    if (part.type !== 'tool-result' || part.output.type !== 'text') continue;
    const isState = /^browser_|^computer_/.test(part.toolName);
    const place = isState && /^url: .*|"app":"[^"]*"/m.exec(part.output.value)?.[0];
    if (!place) continue;
    if (seen.has(place)) part.output.value = `(An earlier state of ${place})`;
    else if (!laterParts.has(part.toolCallId)) seen.add(place);
  }
}
