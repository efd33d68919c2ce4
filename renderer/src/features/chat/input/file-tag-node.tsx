/*
 * Defines how a file tag lives in the editor: as one inline unit whose data is held in the node's
 * attributes. Those attributes feed three forms: HTML that can be parsed back into a tag, plain
 * text, and a React view inside the editor. The view's pin button changes the attributes through
 * the editor, so the pin travels with the rest of the question.
 */
import { mergeAttributes, Node } from '@tiptap/core';
import { NodeViewWrapper, type ReactNodeViewProps, ReactNodeViewRenderer } from '@tiptap/react';
import { Pin } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import type { FileMeta } from '#renderer/features/composer/composer.ts';
import { DocumentStatusIcon } from '#renderer/shared/components/icons/document-status-icon.tsx';
import { Tooltip } from '#renderer/shared/components/popover/tooltip.tsx';
import { baseName } from '#renderer/shared/paths.ts';
import styles from './file-tag-node.module.css';

/** A tagged file or folder in the text of a question. */
export const FileTagNode = Node.create({
  name: 'fileTag',
  group: 'inline',
  inline: true,
  atom: true,
  selectable: true,
  addAttributes: () => ({ path: {}, isFolder: { default: false }, isPinned: { default: false } }),
  parseHTML: () => [
    {
      tag: 'span[data-file-tag]',
      // Dataset values are strings, and "false" would count as true, hence the comparison with the
      // exact text.
      getAttrs: ({ dataset }) => ({ path: dataset.fileTag, isFolder: dataset.folder === 'true' }),
    },
  ],
  renderHTML: ({ node, HTMLAttributes }) => [
    'span',
    mergeAttributes(HTMLAttributes, { 'data-file-tag': node.attrs.path, 'data-folder': node.attrs.isFolder }),
    `@${baseName(node.attrs.path)}`,
  ],
  renderText: ({ node }) => `@${baseName(node.attrs.path)}`,
  addNodeView: () => ReactNodeViewRenderer(FileTag, { as: 'span', className: styles.place ?? '' }),
});

/**
 * The pin changes through updateAttributes and not through React state, because the attributes are
 * what fromEditorContent hands to the composer. ChatInput reads isPinned there after sending, to
 * decide which tags outlast the question.
 */
function FileTag({ node, updateAttributes, selected }: ReactNodeViewProps<HTMLSpanElement>) {
  const { t } = useTranslation('chat');
  const { path, isFolder, isPinned = false } = node.attrs as FileMeta;
  const name = baseName(path);
  return (
    <NodeViewWrapper as="span" className={`${styles.tag} ${selected ? styles.selected : ''}`} title={path}>
      <DocumentStatusIcon fileName={name} isFolder={isFolder} />
      <span className={styles.name}>{name}</span>
      <Tooltip content={t('fileTagPinTooltip')} describes={false}>
        <button
          type="button"
          className={styles.pin}
          aria-label={t('fileTagPinTooltip')}
          aria-pressed={isPinned}
          onClick={() => updateAttributes({ isPinned: !isPinned })}
        >
          <Pin size={12} fill={isPinned ? 'currentColor' : 'none'} aria-hidden="true" />
        </button>
      </Tooltip>
    </NodeViewWrapper>
  );
}
