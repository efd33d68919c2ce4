import type { KeyboardEvent, MouseEventHandler } from 'react';
import styles from './resize-handle.module.css';

/** How far an arrow key moves the edge. */
const KEY_STEP = 16;

interface ResizeHandleProps {
  /** Its name for screen readers. */
  label: string;
  /** At which edge of its surroundings it lies. */
  side: 'left' | 'right' | 'center';
  /** It is being dragged. */
  active: boolean;
  onMouseDown: MouseEventHandler;
  /** The arrow keys move the edge by so many pixels, to the right when positive. */
  onStep: (pixels: number) => void;
  /** Where the edge stands in the window, in percent. */
  value: number;
  className?: string;
  gripClassName?: string;
}

/** The strip at the edge of a column by which it is dragged. */
export function ResizeHandle({
  label,
  side,
  active,
  onMouseDown,
  onStep,
  value,
  className = '',
  gripClassName = '',
}: ResizeHandleProps) {
  const step = (event: KeyboardEvent) => {
    const direction = { ArrowLeft: -1, ArrowRight: 1 }[event.key];
    if (!direction) return;
    event.preventDefault();
    onStep(direction * KEY_STEP);
  };
  return (
    // biome-ignore lint/a11y/useSemanticElements: a rule that is moved has no element of its own.
    <div
      role="separator"
      aria-label={label}
      aria-orientation="vertical"
      aria-valuenow={Math.round(value)}
      tabIndex={0}
      className={`${styles.handle} ${styles[side]} ${className}`}
      data-active={active || undefined}
      onMouseDown={onMouseDown}
      onKeyDown={step}
    >
      <div className={`${styles.grip} ${gripClassName}`} />
    </div>
  );
}
