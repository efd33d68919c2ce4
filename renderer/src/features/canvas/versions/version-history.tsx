import { History } from 'lucide-react';
import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { Button } from '#renderer/shared/components/controls/button.tsx';
import { Tool } from '#renderer/shared/components/controls/tool-button.tsx';
import { openCanvases } from '../open-canvases.ts';
import type { CanvasViewState } from '../service/contract.ts';
import { VersionHistoryDialog } from './version-history-dialog.tsx';

export function VersionHistoryButton({ view }: { view: CanvasViewState }) {
  const { t } = useTranslation();
  const [isOpen, setIsOpen] = useState(false);
  const isBusy = view.saveStatus === 'streaming' || view.saveStatus === 'saving';
  const open = () => {
    // Stores the current text as a version, so that the list includes it.
    void openCanvases()?.snapshotCanvasVersion({ canvasId: view.canvasId });
    setIsOpen(true);
  };
  return (
    <>
      <Tool asChild>
        <Button
          variant="ghost"
          size="small"
          aria-label={t('canvas.versionHistory')}
          data-ui="canvas-version-history.trigger-button"
          disabled={isBusy && !isOpen}
          onClick={open}
        >
          <History size={16} aria-hidden="true" />
          {t('canvas.versionHistoryButton')}
        </Button>
      </Tool>
      {isOpen && <VersionHistoryDialog view={view} isBusy={isBusy} onClose={() => setIsOpen(false)} />}
    </>
  );
}
