const OPTION = '--open-project';

/**
 * The folder that a command line asks to open: null when it asks for a new, empty window, undefined when
 * it asks for nothing.
 */
export function openProjectArgOf(argv: readonly string[]): string | null | undefined {
  const argument = argv.find((text) => text.startsWith(OPTION));
  if (argument === undefined) return undefined;
  const folderPath = argument.slice(OPTION.length).replace(/^[= ]/, '').replace(/^"/, '').replace(/"$/, '');
  return folderPath || null;
}
