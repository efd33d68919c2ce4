import type { ReactNode, Ref } from 'react';
import { clamp } from '../measures/table-geometry.ts';
import type { TableMenuAnchors } from '../measures/table-menu-anchors.ts';
import { type Size, useMeasuredSize } from '../measures/use-measured-size.ts';
import styles from './table-menus.module.css';

interface FloatingBarProps {
  viewport: TableMenuAnchors['viewport'];
  /** Where its left upper corner would stand if all of that were seen. */
  place(size: Size): { left: number; top: number };
  className?: string;
  children: ReactNode;
}

/** Scrolls along with the text and stays within what is seen of it. */
export function FloatingBar({ viewport, place, className = '', children }: FloatingBarProps) {
  const { ref, size } = useMeasuredSize();
  const { left, top } = place(size);
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: a press only leaves the editor its focus and selection.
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
