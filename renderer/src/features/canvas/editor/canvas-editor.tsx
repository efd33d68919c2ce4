import { useAtomValue } from 'jotai';
import { useEffect, useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { PanelContentProps } from '#renderer/features/panels/panel-kinds.ts';
import { Failure } from '#renderer/shared/components/feedback/failure.tsx';
import { Pending } from '#renderer/shared/components/feedback/pending.tsx';
import { bringCanvases } from '../open-canvases.ts';
import { canvasView } from '../service/canvas-views.ts';
import styles from './canvas-editor.module.css';
import { EditorPaper } from './editor-paper.tsx';

export function CanvasEditor({ panel: { canvasId, conversationId } }: PanelContentProps<'canvas'>) {
  const { t } = useTranslation();
  const view = useAtomValue(canvasView(canvasId));
  const [scroller, setScroller] = useState<HTMLElement | null>(null);
  const load = () => void bringCanvases().then((open) => open.loadCanvas({ canvasId, conversationId }));
  const isOpen = view !== null;
  // biome-ignore lint/correctness/useExhaustiveDependencies: a canvas that is open loads itself
  useEffect(() => {
    if (!isOpen) load();
  }, [isOpen, canvasId, conversationId]);

  if (view?.loadStatus === 'error' && !view.isLoaded) {
    return <Failure title={t('canvas.loadFailed')} description={t('canvas.loadRetryHelp')} onRetry={load} />;
  }
  if (!view?.isLoaded) return <Pending label={t('canvas.loading')} />;
  return (
    <div className={styles.editor}>
      <div className={styles.desk} ref={setScroller}>
        {scroller && <EditorPaper editor={view.editor} />}
      </div>
    </div>
  );
}
