// biome-ignore lint/suspicious/noControlCharactersInRegex: file systems refuse them.
const FORBIDDEN = /[<>:"/\\|?*\x00-\x1f]|\.$/;

/** Spares the way to the main process, which knows all the rules. */
export function checkNewFolderName(text: string): 'required' | 'invalid' | undefined {
  const name = text.trim();
  if (name === '') return 'required';
  return FORBIDDEN.test(name) ? 'invalid' : undefined;
}
