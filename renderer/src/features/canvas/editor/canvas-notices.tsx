import { GitCompareArrows } from 'lucide-react';
import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { toast } from 'sonner';
import { Button } from '#renderer/shared/components/controls/button.tsx';
import { AlertIcon } from '#renderer/shared/components/icons/alert-icon.tsx';
import { Spinner } from '#renderer/shared/components/icons/spinner.tsx';
import { openCanvases } from '../open-canvases.ts';
import type { CanvasViewState } from '../service/contract.ts';
import styles from './canvas-notices.module.css';

/** Notices above the toolbar of a canvas. */
export function CanvasNotices({ view }: { view: CanvasViewState }) {
  const { t } = useTranslation();
  return (
    <>
      {view.saveStatus === 'streaming' && (
        <p className={styles.strip} role="status">
          <Spinner size={14} />
          {t('canvas.readOnlyDuringStreaming')}
        </p>
      )}
      {view.conflict && <CanvasConflictBanner canvasId={view.canvasId} />}
    </>
  );
}

function CanvasConflictBanner({ canvasId }: { canvasId: number }) {
  const { t } = useTranslation();
  const [isBusy, setBusy] = useState(false);
  const resolve = async (keepMine: boolean) => {
    setBusy(true);
    const isDone = await openCanvases()?.resolveConflict(canvasId, keepMine);
    setBusy(false);
    if (!isDone) toast.error(t('canvas.saveFailed'));
  };
  return (
    <div className={styles.conflict} role="alert" data-ui="canvas-conflict-banner.root">
      <GitCompareArrows size={16} aria-hidden="true" />
      <p>{t('canvas.conflictChanged')}</p>
      <Button
        size="small"
        data-ui="canvas-conflict-banner.latest"
        disabled={isBusy}
        onClick={() => resolve(false)}
      >
        {t('canvas.conflictLatest')}
      </Button>
      <Button
        size="small"
        data-ui="canvas-conflict-banner.keep"
        disabled={isBusy}
        onClick={() => resolve(true)}
      >
        {t('canvas.conflictKeep')}
      </Button>
    </div>
  );
}

/** Shown above the text that was loaded before, if the latest could not be loaded. */
export function CanvasReloadFailure() {
  const { t } = useTranslation();
  return (
    <p className={styles.strip} role="alert">
      <AlertIcon />
      {t('canvas.loadRetryHelp')}
    </p>
  );
}
