/*
 * Draws one toggle button for each entry of `borderKinds`, for the borders of the selected table
 * cells. The label key and the icon come from `borderLines`, and the pressed state from `active`,
 * so the palette keeps no state of its own. A click passes the kind to `toggleCellBorder`, and the
 * caller learns of it through `onChosen`.
 */
import type { Editor } from '@tiptap/core';
import { useTranslation } from 'react-i18next';
import { IconButton } from '#renderer/shared/components/controls/icon-button.tsx';
import { type BorderKind, borderKinds, toggleCellBorder } from '../commands/format-cells.ts';
import styles from './table-menus.module.css';

/** The end of each kind's text key, and the lines that its icon highlights. */
const borderLines = {
  all: ['All', 'M3 3h18v18H3zM3 12h18M12 3v18'],
  inner: ['Inner', 'M3 12h18M12 3v18'],
  outer: ['Outer', 'M3 3h18v18H3z'],
  top: ['Top', 'M3 3h18'],
  horizontal: ['Horizontal', 'M3 12h18'],
  bottom: ['Bottom', 'M3 21h18'],
  left: ['Left', 'M3 3v18'],
  vertical: ['Vertical', 'M12 3v18'],
  right: ['Right', 'M21 3v18'],
} as const satisfies Record<BorderKind, readonly [text: string, path: string]>;

interface Props {
  editor: Editor;
  /**
   * Kinds whose buttons appear pressed. Several can be listed at the same time.
   */
  active: readonly BorderKind[];
  onChosen(): void;
}

export function BorderPalette({ editor, active, onChosen }: Props) {
  const { t } = useTranslation();
  return (
    <div className={styles.palette}>
      {borderKinds.map((kind) => {
        // For `top` this gives the key `canvas.table.borderTop` and the path `M3 3h18`, a strong
        // line on top of the faint grid of `all`.
        const [text, path] = borderLines[kind];
        return (
          <IconButton
            key={kind}
            label={t(`canvas.table.border${text}`)}
            icon={
              <svg
                width="14"
                height="14"
                viewBox="0 0 24 24"
                fill="none"
                stroke="currentColor"
                aria-hidden="true"
              >
                <path d={borderLines.all[1]} strokeWidth="1.6" opacity="0.32" />
                <path d={path} strokeWidth="2.6" strokeLinecap="square" />
              </svg>
            }
            aria-pressed={active.includes(kind)}
            onClick={() => {
              // The caller is told before the command runs, so it can't use this call to read the
              // new borders.
              onChosen();
              toggleCellBorder(editor, kind);
            }}
          />
        );
      })}
    </div>
  );
}
