const unfinishedLink = /!?\[[^\]\n]*(?:\](?:\([^)\n]*)?)?$/;
const starsAtEnd = /\s*\*+$/;

/** The last piece of a text that grows, without the signs of links and emphasis that are only begun. */
export function finishLine(block: string): string {
  if (/^\s*(?:`{3}|~{3}|\$\$)/.test(block)) return block;
  const start = block.lastIndexOf('\n') + 1;
  const before = block.slice(0, start);
  const line = block.slice(start).replace(unfinishedLink, '');
  const isClosed = line.endsWith('**') && !line.endsWith('***') && !isOpen(line);
  const finished = isClosed ? line : line.replace(starsAtEnd, '');
  return before + (isOpen(finished) ? `${finished.trimEnd()}**` : finished);
}

/** Two stars begin what is bold, and two end it. */
function isOpen(line: string): boolean {
  return line.split('**').length % 2 === 0;
}
