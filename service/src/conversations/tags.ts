/** A tagged document reads as its name after an "@"; names may have blanks before their ending. */
const tag = /(?<!\S)@([^\n@]*?\.\w{1,5}(?!\w)|\S+)/g;

/** What a message says beside the documents that are tagged in it and the labels that stand before these. */
export function withoutTags(content: string): string {
  const lines = content.split('\n').map((line) => line.replace(tag, ' ').replace(/ +/g, ' ').trim());
  return lines
    .filter((line) => !/^[^:]{1,30}:$/.test(line))
    .join('\n')
    .trim();
}

/** What a message is about, in a line: its first words or, where it has none, the documents that are tagged in it. */
export function subjectOf(content: string): string {
  const [line = ''] = withoutTags(content).split('\n', 1);
  const names = [...content.matchAll(tag)].map(([, name = '']) => name.replace(/\.\w+$/, ''));
  return line || names.join(', ') || (content.split('\n', 1)[0] ?? '');
}
