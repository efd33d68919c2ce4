import { type FocusEvent, type ReactNode, type RefObject, useLayoutEffect, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { useDismissableLayer } from '#renderer/shared/layers/use-dismissable-layer.ts';
import { ResizeHandle } from './resizing/resize-handle.tsx';
import { usePersistedPanelWidth } from './resizing/use-persisted-panel-width.ts';
import styles from './side-panel.module.css';

const DEFAULT_WIDTH = 320;

interface SidePanelProps {
  title: string;
  /** Under which its width is kept. */
  storageKey: string;
  /** Asked for by a press outside. */
  onClose(): void;
  /** Stands beside the title. */
  action?: ReactNode;
  children: ReactNode;
}

/** What slides out beside the sidebar, over the documents. */
export function SidePanel({ title, storageKey, onClose, action, children }: SidePanelProps) {
  const { t } = useTranslation();
  const panelRef = useRef<HTMLElement>(null);
  const { width, isDragging, startDrag, step } = usePersistedPanelWidth({
    panelRef,
    defaultWidth: DEFAULT_WIDTH,
    storageKey,
  });
  useDismissableLayer({ open: true, layerRef: panelRef, closeOnEscape: false, onDismiss: onClose });
  useFocusWithin(panelRef);
  /** What it covers must be seen by whoever goes there with the keyboard. */
  const closeWhenLeft = ({ relatedTarget }: FocusEvent) => {
    if (relatedTarget instanceof Element && relatedTarget.closest('main, aside')) onClose();
  };
  return (
    <section
      ref={panelRef}
      tabIndex={-1}
      aria-label={title}
      className={styles.panel}
      style={{ width }}
      onBlur={closeWhenLeft}
    >
      <header className={styles.header}>
        <h2>{title}</h2>
        {action}
      </header>
      {children}
      <ResizeHandle
        label={t('columns.resizePanes')}
        side="right"
        active={isDragging}
        onMouseDown={startDrag}
        value={(width / window.innerWidth) * 100}
        onStep={step}
      />
    </section>
  );
}

/** The keyboard goes on in the panel, and returns from there to what opened it. */
function useFocusWithin(panelRef: RefObject<HTMLElement | null>): void {
  // Before a field of the panel takes the focus.
  const [opener] = useState(() => document.activeElement);
  useLayoutEffect(() => {
    const panel = panelRef.current;
    if (!panel?.contains(document.activeElement)) panel?.focus();
    return () => {
      if (!panel?.contains(document.activeElement)) return;
      queueMicrotask(() => {
        const isLost = !panel.isConnected && document.activeElement === document.body;
        if (isLost && opener instanceof HTMLElement) opener.focus();
      });
    };
  }, [panelRef, opener]);
}
