import type { Prompt } from '../server/types.ts';

/** In characters, some four of which make a token. */
const MOST_REMEMBERED = 60_000;

/** Each step shows the page or window anew. In a long prompt only the latest state of each stays, which may have several parts. */
export function forgetOldStates(prompt: Prompt): void {
  const length = prompt.reduce((sum, { content }) => sum + JSON.stringify(content).length, 0);
  if (length < MOST_REMEMBERED) return;
  const readOn = new Set<string>();
  const seen = new Set<string>();
  for (const { content } of prompt.toReversed()) {
    if (typeof content === 'string') continue;
    for (const part of content.toReversed()) {
      if (part.type === 'tool-call' && (part.input as { offset?: number }).offset)
        readOn.add(part.toolCallId);
    }
  }
  for (const { role, content } of prompt.toReversed()) {
    if (role !== 'tool') continue;
    for (const part of content.toReversed()) {
      if (part.type !== 'tool-result' || part.output.type !== 'text') continue;
      const place =
        /^browser_|^computer_/.test(part.toolName) && /^url: .*|"app":"[^"]*"/m.exec(part.output.value)?.[0];
      if (!place) continue;
      if (seen.has(place)) part.output.value = `(An earlier state of ${place})`;
      else if (!readOn.has(part.toolCallId)) seen.add(place);
    }
  }
}
