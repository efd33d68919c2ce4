import { defaultSchema, type Options } from 'rehype-sanitize';

const columnAttributes = ['span', 'width', 'align'];

/** What raw HTML in a document may hold: the elements that say something, and none that act. */
export const markdownSanitizeSchema: Options = {
  ...defaultSchema,
  protocols: { ...defaultSchema.protocols, src: [...(defaultSchema.protocols?.src ?? []), 'data'] },
  tagNames: [
    ...(defaultSchema.tagNames ?? []),
    'caption',
    'colgroup',
    'col',
    'small',
    'mark',
    'u',
    'abbr',
    'wbr',
  ],
  attributes: {
    ...defaultSchema.attributes,
    col: columnAttributes,
    colgroup: columnAttributes,
    code: [['className', /^language-./, 'math-inline', 'math-display']],
  },
};
