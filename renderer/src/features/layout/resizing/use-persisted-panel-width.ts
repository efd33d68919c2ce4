import { useAtomValue } from 'jotai';
import { type RefObject, useRef, useState, useSyncExternalStore } from 'react';
import { keepLocally } from '#renderer/shared/storage/keep-locally.ts';
import { leftSidebarWidthAtom } from '../layout.ts';
import { useResizeDrag } from './use-resize-drag.ts';

/** What stays free beside a panel as wide as it can be. */
const MARGIN = 20;

interface PersistedWidthOptions {
  panelRef: RefObject<HTMLElement | null>;
  defaultWidth: number;
  /** Under which the width is kept, for good. */
  storageKey: string;
  minWidth?: number;
}

/** The width of a panel that opens beside the sidebar; its right edge can be dragged. */
export function usePersistedPanelWidth({
  panelRef,
  defaultWidth,
  storageKey,
  minWidth = 180,
}: PersistedWidthOptions) {
  const key = `resize:${storageKey}`;
  const [wanted, setWanted] = useState(() => readWidth(key) ?? defaultWidth);
  const windowWidth = useSyncExternalStore(followWindowWidth, () => window.innerWidth);
  const maxWidth = Math.max(minWidth, windowWidth - useAtomValue(leftSidebarWidthAtom) - MARGIN);
  const clamp = (width: number) => Math.min(Math.max(width, minWidth), maxWidth);
  const width = clamp(wanted);

  const left = useRef(0);
  const resizeTo = (next: number) => setWanted(clamp(next));
  const keep = (next: number) => {
    resizeTo(next);
    keepLocally(key, String(clamp(next)));
  };
  const { isDragging, startDrag } = useResizeDrag({
    cursor: 'col-resize',
    onStart: () => {
      left.current = panelRef.current?.getBoundingClientRect().left ?? 0;
    },
    onMove: ({ clientX }) => resizeTo(clientX - left.current),
    onEnd: ({ clientX }) => keep(clientX - left.current),
  });
  return { width, isDragging, startDrag, step: (pixels: number) => keep(width + pixels) };
}

function readWidth(key: string): number | undefined {
  const stored = localStorage.getItem(key);
  const width = stored?.trim() ? Number(stored) : Number.NaN;
  return Number.isFinite(width) ? width : undefined;
}

function followWindowWidth(listener: () => void): () => void {
  window.addEventListener('resize', listener);
  return () => window.removeEventListener('resize', listener);
}
