import type { Block } from '../../processing/markup-blocks.ts';

/** What a file says, in whatever format it is written. */
export interface Content {
  title: string;
  blocks: Block[];
}

/** Many documents begin with their title themselves. */
export function withTitle({ title, blocks }: Content): Block[] {
  const [first] = blocks;
  const hasTitle = first?.kind === 'heading' && first.text === title;
  return hasTitle ? blocks : [{ kind: 'heading', text: title }, ...blocks];
}
