/*
 * Shows the background of the selected cells as a swatch with a colour input. Each change goes to
 * `setCellBackground` together with the gesture object in `gestureRef`, which a click on the input
 * replaces.
 */
import type { Editor } from '@tiptap/core';
import { useRef } from 'react';
import { useTranslation } from 'react-i18next';
import { Tooltip } from '#renderer/shared/components/popover/tooltip.tsx';
import { setCellBackground } from '../commands/format-cells.ts';
import type { Gesture } from '../commands/run-as-step.ts';
import styles from './table-menus.module.css';

const PAPER = '#ffffff';

/** Applies each colour at once while the user is choosing. One undo reverts all of them. */
export function CellBackground({ editor, color }: { editor: Editor; color: string | null }) {
  const { t } = useTranslation();
  const gestureRef = useRef<Gesture>({ isBegun: false });
  // A colour input takes hex values only, so null or a value such as `rgb(0, 0, 0)` appears as
  // white.
  const shown = color?.startsWith('#') ? color : PAPER;
  return (
    <Tooltip content={t('canvas.table.cellBackgroundColor')} describes={false}>
      <span className={styles.color}>
        <i style={{ background: shown }} />
        <input
          type="color"
          aria-label={t('canvas.table.cellBackgroundColor')}
          defaultValue={shown}
          onClick={({ currentTarget }) => {
            // The input is uncontrolled and doesn't follow `color` after mounting. Without this,
            // it could open with a colour picked earlier for another cell.
            currentTarget.value = shown;
            // A new object separates this round of choosing from the last one.
            gestureRef.current = { isBegun: false };
          }}
          onChange={({ currentTarget }) => setCellBackground(editor, currentTarget.value, gestureRef.current)}
        />
      </span>
    </Tooltip>
  );
}
