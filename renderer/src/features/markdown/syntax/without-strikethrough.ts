/*
 * Adds a micromark extension to the processor's data that disables the strikethrough construct, so
 * tildes stay in the text.
 */
import type { Extension } from 'micromark-util-types';
import type { Processor } from 'unified';

/** Tildes are letters like others, as in "10~20". */
export function withoutStrikethrough(this: Processor): void {
  const data = this.data() as { micromarkExtensions?: Extension[] };
  data.micromarkExtensions ??= [];
  data.micromarkExtensions.push({ disable: { null: ['strikethrough'] } });
}
