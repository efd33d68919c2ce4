const LONGEST = 240;

/** The beginning of a prompt, on one line. */
export function promptPreview(prompt: string): string {
  const characters = [...prompt.replace(/\s+/g, ' ').trim()];
  return characters.length > LONGEST ? `${characters.slice(0, LONGEST).join('')}…` : characters.join('');
}
