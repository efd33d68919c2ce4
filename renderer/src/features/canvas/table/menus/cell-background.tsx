import type { Editor } from '@tiptap/core';
import { useCallback } from 'react';
import { useTranslation } from 'react-i18next';
import { Tooltip } from '#renderer/shared/components/popover/tooltip.tsx';
import { setCellBackground } from '../commands/format-cells.ts';
import styles from './table-menus.module.css';

const PAPER = '#ffffff';

export function CellBackground({ editor, color }: { editor: Editor; color: string | null }) {
  const { t } = useTranslation();
  const shown = color?.startsWith('#') ? color : PAPER;
  // React's own event tells of every colour on the way, each of which would be a step to undo.
  const ref = useCallback(
    (input: HTMLInputElement | null) => {
      const choose = () => setCellBackground(editor, input?.value ?? null);
      input?.addEventListener('change', choose);
      return () => input?.removeEventListener('change', choose);
    },
    [editor],
  );
  return (
    <Tooltip content={t('canvas.table.cellBackgroundColor')} describes={false}>
      <input
        // What its user chooses stands in the field until the cells have another colour.
        key={shown}
        ref={ref}
        type="color"
        aria-label={t('canvas.table.cellBackgroundColor')}
        defaultValue={shown}
        className={styles.color}
      />
    </Tooltip>
  );
}
