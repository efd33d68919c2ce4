import { useAtomValue } from 'jotai';
import type { RefObject } from 'react';
import { useTranslation } from 'react-i18next';
import { ResizeHandle } from '#renderer/features/layout/resizing/resize-handle.tsx';
import { useColumnDrag } from '#renderer/features/layout/resizing/use-column-drag.ts';
import styles from './pane-area.module.css';
import { persistSplitRatio, placeDivider, setSplitRatio, splitRatioAtom } from './split-ratio.ts';

export function SplitDivider({ containerRef }: { containerRef: RefObject<HTMLElement | null> }) {
  const { t } = useTranslation();
  const ratio = useAtomValue(splitRatioAtom);

  const moveTo = (x: (container: DOMRect) => number) => {
    const container = containerRef.current?.getBoundingClientRect();
    const usableWidth = (container?.width ?? 0) - 1;
    if (container && usableWidth > 0) setSplitRatio(placeDivider(x(container), usableWidth) / usableWidth);
  };
  const follow = ({ clientX }: MouseEvent) => moveTo(({ left }) => clientX - left);
  const { isDragging, startDrag } = useColumnDrag({
    name: 'split-pane-resize',
    onStart: follow,
    onMove: follow,
    onEnd: persistSplitRatio,
  });
  const step = (pixels: number) => {
    moveTo(({ width }) => ratio * (width - 1) + pixels);
    persistSplitRatio();
  };
  return (
    <div className={styles.divider}>
      <ResizeHandle
        label={t('columns.resizePanes')}
        side="center"
        active={isDragging}
        onMouseDown={startDrag}
        value={ratio * 100}
        onStep={step}
      />
    </div>
  );
}
