/*
 * Frames the content of a side panel with a titled header and a handle on its right edge for
 * changing the width. The width comes from a hook that keeps it under `storageKey`, and the handle
 * feeds mouse drags and single steps back into that hook.
 */
import { type ReactNode, useRef } from 'react';
import { useTranslation } from 'react-i18next';
import { useDismissableLayer } from '#renderer/shared/layers/use-dismissable-layer.ts';
import { ResizeHandle } from '../resizing/resize-handle.tsx';
import { usePersistedPanelWidth } from '../resizing/use-persisted-panel-width.ts';
import styles from './side-panel.module.css';

/**
 * The width handed to the hook as its default.
 */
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
  // One element serves both hooks: the width and the layer that notices presses outside.
  const panelRef = useRef<HTMLElement>(null);
  const { width, isDragging, startDrag, step } = usePersistedPanelWidth({
    panelRef,
    defaultWidth: DEFAULT_WIDTH,
    storageKey,
  });
  // Open for as long as it is mounted, so the parent closes the panel by no longer rendering it.
  // Escape is left out here.
  useDismissableLayer({ open: true, layerRef: panelRef, closeOnEscape: false, onDismiss: onClose });
  return (
    <section ref={panelRef} aria-label={title} className={styles.panel} style={{ width }}>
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
        value={width}
        onStep={step}
      />
    </section>
  );
}
