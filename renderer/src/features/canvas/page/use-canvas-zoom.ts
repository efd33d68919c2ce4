import { useAtomValue } from 'jotai';
import { useEffect, useState } from 'react';
import { isChatModeAtom } from '#renderer/features/layout/workspace-mode.ts';

const STEP = 10;
const SMALLEST = 10;
const LARGEST = 200;
const SCOPE = 'canvas';

export type CanvasZoom = ReturnType<typeof useCanvasZoom>;

/** The zoom of the page. While its canvas is active, the application's zoom shortcuts apply to it. */
export function useCanvasZoom(isActive: boolean) {
  const isOnView = useAtomValue(isChatModeAtom) && isActive;
  const [zoomPercent, setZoomPercent] = useState(100);
  const zoomBy = (step: number) =>
    setZoomPercent((percent) => Math.min(Math.max(percent + step, SMALLEST), LARGEST));

  useEffect(() => {
    if (!isOnView) return;
    void window.torvan.app.setShortcutOverride(SCOPE);
    return () => void window.torvan.app.setShortcutOverride(null);
  }, [isOnView]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: the commands never change
  useEffect(() => {
    const commands: Record<string, () => void> = {
      zoomIn: () => zoomBy(STEP),
      zoomOut: () => zoomBy(-STEP),
      resetZoom: () => setZoomPercent(100),
    };
    return window.torvan.app.setListener('shortcutOverrideCommand', (scope, command) => {
      if (scope === SCOPE) commands[command]?.();
    });
  }, []);

  return {
    zoomPercent,
    canZoomIn: zoomPercent < LARGEST,
    canZoomOut: zoomPercent > SMALLEST,
    zoomIn: () => zoomBy(STEP),
    zoomOut: () => zoomBy(-STEP),
    resetZoom: () => setZoomPercent(100),
  };
}
