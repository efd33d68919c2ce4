import type { Block } from '../../processing/markup-blocks.ts';

/** What a file says, in whatever format it is written. */
export interface Content {
  title: string;
  blocks: Block[];
}

/** Some have no title, and many documents begin with theirs. */
export function withTitle({ title, blocks }: Content): Block[] {
  const [first] = blocks;
  const hasTitle = first?.kind === 'heading' && first.text === title;
  return !title || hasTitle ? blocks : [{ kind: 'heading', text: title }, ...blocks];
}
