import { X } from 'lucide-react';
import { useMemo, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { z } from 'zod';
import { Button } from '#renderer/shared/components/controls/button.tsx';
import { IconButton } from '#renderer/shared/components/controls/icon-button.tsx';
import { Modal } from '#renderer/shared/components/dialogs/modal.tsx';
import { CanvasDiffViewer, ChangeCounts, useCanvasDiff } from '../diff/canvas-diff-viewer.tsx';
import { DiffOptions, useKeptPreferences } from '../diff/diff-options.tsx';
import { countDiffChanges } from '../diff/diff-view.ts';
import { htmlOf } from '../model/html.ts';
import { openCanvases } from '../open-canvases.ts';
import type { CanvasChange } from '../service/canvas-session.ts';
import styles from './canvas-review.module.css';

const preferencesSchema = z.object({
  scope: z.enum(['nearby', 'full']).catch('nearby'),
  layout: z.enum(['unified', 'split']).catch('unified'),
});

/** Lets the user view and revert the agent's last change. The editor can be used in the meantime. */
export function CanvasReview({ canvasId, change }: { canvasId: number; change: CanvasChange }) {
  const { t } = useTranslation();
  const [isOpen, setIsOpen] = useState(false);
  const [preferences, setPreferences] = useKeptPreferences('canvas.review.preferences', preferencesSchema);
  const [before, after] = useMemo(
    () => [htmlOf(change.beforeContent), htmlOf(change.afterContent)] as const,
    [change],
  );
  const { rows } = useCanvasDiff(before, after);
  const counts = useMemo(() => countDiffChanges(rows ?? []), [rows]);
  const dismiss = () => openCanvases()?.endReview({ canvasId });
  const revert = () => openCanvases()?.revertReview({ canvasId });
  return (
    <aside
      className={styles.panel}
      aria-label={t('canvas.reviewTitle')}
      data-ui="canvas-review-floating.root"
    >
      <header>
        <h2>{t('canvas.reviewTitle')}</h2>
        <IconButton
          label={t('close')}
          icon={<X size={16} />}
          data-ui="canvas-review-floating.dismiss-button"
          onClick={dismiss}
        />
      </header>
      <ChangeCounts counts={counts} />
      <footer>
        <Button
          variant="primary"
          size="small"
          data-ui="canvas-review-floating.open-diff-button"
          onClick={() => setIsOpen(true)}
        >
          {t('canvas.reviewOpenDiff')}
        </Button>
        <Button size="small" data-ui="canvas-review-floating.revert-button" onClick={revert}>
          {t('canvas.reviewRevert')}
        </Button>
      </footer>
      <Modal
        open={isOpen}
        onOpenChange={setIsOpen}
        label={t('canvas.reviewDiffTitle')}
        className={styles.dialog}
      >
        <header className={styles.head} data-ui="canvas-review-diff-dialog.header">
          <strong aria-hidden="true">{t('canvas.reviewDiffTitle')}</strong>
          <DiffOptions preferences={preferences} scopes={['nearby', 'full']} onChange={setPreferences} />
          <IconButton
            label={t('close')}
            icon={<X size={16} />}
            data-ui="canvas-review-diff-dialog.close-button"
            onClick={() => setIsOpen(false)}
          />
        </header>
        <CanvasDiffViewer beforeContent={before} afterContent={after} {...preferences} />
        <footer className={styles.foot} data-ui="canvas-review-diff-dialog.footer">
          <Button data-ui="canvas-review-diff-dialog.revert-button" onClick={revert}>
            {t('canvas.reviewRevert')}
          </Button>
          <Button variant="primary" data-ui="canvas-review-diff-dialog.confirm-button" onClick={dismiss}>
            {t('confirm')}
          </Button>
        </footer>
      </Modal>
    </aside>
  );
}
