import type { ReactNode, Ref } from 'react';
import { clamp } from '../measures/table-geometry.ts';
import type { TableMenuAnchors } from '../measures/table-menu-anchors.ts';
import { type Size, useMeasuredSize } from '../measures/use-measured-size.ts';
import styles from './table-menus.module.css';

interface FloatingBarProps {
  viewport: TableMenuAnchors['viewport'];
  /** The position of the upper left corner, which is adjusted if it is not in the visible area. */
  place(size: Size): { left: number; top: number };
  className?: string;
  children: ReactNode;
}

/** A bar that scrolls along with the text, but stays in the visible area. */
export function FloatingBar({ viewport, place, className = '', children }: FloatingBarProps) {
  const { ref, size } = useMeasuredSize();
  const { left, top } = place(size);
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: only leaves the focus and the selection in the editor
    <div
      ref={ref as Ref<HTMLDivElement>}
      className={`${styles.bar} ${className}`}
      style={{
        left: clamp(left, viewport.left, viewport.right - size.width),
        top: clamp(top, viewport.top, viewport.bottom - size.height),
      }}
      onMouseDown={(event) => event.preventDefault()}
    >
      {children}
    </div>
  );
}
