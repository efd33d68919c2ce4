import { Info, X } from 'lucide-react';
import { type ReactNode, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { toast } from 'sonner';
import { z } from 'zod';
import { Button } from '#renderer/shared/components/controls/button.tsx';
import { IconButton } from '#renderer/shared/components/controls/icon-button.tsx';
import { Segments } from '#renderer/shared/components/controls/segments.tsx';
import { ConfirmDialog } from '#renderer/shared/components/dialogs/confirm-dialog.tsx';
import { Modal } from '#renderer/shared/components/dialogs/modal.tsx';
import { CanvasDiffViewer } from '../diff/canvas-diff-viewer.tsx';
import { DiffOptions, useKeptPreferences } from '../diff/diff-options.tsx';
import { openCanvases } from '../open-canvases.ts';
import frame from '../review/canvas-review.module.css';
import type { CanvasViewState } from '../service/contract.ts';
import { useCanvasVersions, useVersionPreview } from './use-canvas-versions.ts';
import styles from './version-history.module.css';
import { VersionList } from './version-list.tsx';
import { VersionPage } from './version-page.tsx';

const comparison = {
  scope: z.enum(['full', 'nearby']).catch('full'),
  layout: z.enum(['unified', 'split']).catch('unified'),
};
const preferencesSchema = z.object({ viewMode: z.enum(['preview', 'diff']).catch('preview'), ...comparison });
const restoreSchema = z.object(comparison);

interface Props {
  view: CanvasViewState;
  /** The list is not loaded while the canvas is being saved or written. */
  isBusy: boolean;
  onClose(): void;
}

/** The restore that the user is asked to confirm, with the texts at that time. */
interface Restore {
  version: number;
  expectedVersion: number;
  beforeContent: string | null;
  afterContent: string;
}

export function VersionHistoryDialog({ view, isBusy, onClose }: Props) {
  const { t } = useTranslation();
  const { canvasId, conversationId } = view;
  const [preferences, setPreferences] = useKeptPreferences(
    'canvas.versionHistory.preferences',
    preferencesSchema,
  );
  const [chosen, setChosen] = useState<number | null>(null);
  const [restore, setRestore] = useState<Restore | null>(null);
  const list = useCanvasVersions(view, !isBusy, view.currentVersion);
  const { versions, currentVersion } = list;
  const selected = chosen ?? currentVersion;
  const { data, isLoading, isError } = useVersionPreview(view, selected, versions);
  const preview = data?.preview;
  const canRestore = preview !== undefined && selected !== currentVersion && !list.isFetching && !restore;

  const prepareRestore = () => {
    if (!preview || currentVersion === null) return;
    setRestore({
      version: preview.version,
      expectedVersion: currentVersion,
      beforeContent: openCanvases()?.getEditorContent(canvasId) ?? null,
      afterContent: preview.content,
    });
  };

  let content: ReactNode = <p className={styles.placeholder}>{t('canvas.versionPreviewPlaceholder')}</p>;
  if (isLoading) content = <p className={styles.placeholder}>{t('canvas.versionLoading')}</p>;
  else if (isError) content = <p className={styles.placeholder}>{t('canvas.versionPreviewFailed')}</p>;
  else if (preview && preferences.viewMode === 'preview') content = <VersionPage html={preview.content} />;
  else if (preview) {
    const beforeContent = data.previousBase?.content ?? null;
    content = (
      <CanvasDiffViewer beforeContent={beforeContent} afterContent={preview.content} {...preferences} />
    );
  }

  return (
    <Modal
      open
      onOpenChange={onClose}
      label={t('canvas.versionHistory')}
      description={t('canvas.versionHistoryDescription')}
      className={frame.dialog}
    >
      <header className={frame.head}>
        <strong aria-hidden="true">{t('canvas.versionHistory')}</strong>
        <IconButton
          label={t('close')}
          icon={<X size={16} />}
          data-ui="canvas-version-history.close-icon-button"
          onClick={onClose}
        />
      </header>
      <div className={styles.columns}>
        <VersionList list={list} selected={selected} onSelect={setChosen} />
        <section className={styles.preview} data-ui="canvas-version-history.preview-pane">
          <header>
            <h3>{preview ? `v${preview.version} · ${preview.title}` : t('canvas.versionPreview')}</h3>
            <Segments
              labelHidden
              label={t('canvas.versionPreview')}
              options={[
                { value: 'preview', label: t('canvas.versionPreviewTab') },
                { value: 'diff', label: t('canvas.versionDiffTab') },
              ]}
              value={preferences.viewMode}
              onChange={(viewMode) => setPreferences({ viewMode })}
            />
            <p>
              {t(
                preferences.viewMode === 'diff'
                  ? 'canvas.versionDiffPreviousDescription'
                  : 'canvas.versionPreviewSelectedDescription',
              )}
            </p>
            {preferences.viewMode === 'diff' && (
              <DiffOptions preferences={preferences} scopes={['full', 'nearby']} onChange={setPreferences} />
            )}
          </header>
          {content}
        </section>
      </div>
      <footer className={frame.foot}>
        <p className={styles.notice}>
          <Info size={16} aria-hidden="true" />
          {t('canvas.versionRestoreNotice')}
        </p>
        <Button data-ui="canvas-version-history.close-button" onClick={onClose}>
          {t('close')}
        </Button>
        <Button
          variant="primary"
          disabled={!canRestore}
          data-ui="canvas-version-history.restore-button"
          onClick={prepareRestore}
        >
          {t('canvas.versionRestoreThisVersion')}
        </Button>
      </footer>
      {restore && (
        <RestoreConfirmation
          {...{ restore, canvasId, conversationId }}
          onCancel={() => setRestore(null)}
          onEnd={async (isDone) => {
            await list.refetch();
            setRestore(null);
            if (isDone) onClose();
          }}
        />
      )}
    </Modal>
  );
}

interface RestoreConfirmationProps {
  canvasId: number;
  conversationId: string;
  restore: Restore;
  onCancel(): void;
  onEnd(isDone: boolean): Promise<void>;
}

/** Shows how a restore would change the current text. */
function RestoreConfirmation(props: RestoreConfirmationProps) {
  const { canvasId, conversationId, restore, onCancel, onEnd } = props;
  const { t } = useTranslation();
  const [isRestoring, setIsRestoring] = useState(false);
  const [preferences, setPreferences] = useKeptPreferences(
    'canvas.versionHistory.restoreConfirmPreferences',
    restoreSchema,
  );
  const run = async () => {
    setIsRestoring(true);
    const { version, expectedVersion } = restore;
    const isDone = await openCanvases()
      ?.restoreVersion({ canvasId, conversationId, version, expectedVersion })
      .then(() => true)
      .catch(() => false);
    if (isDone) toast.success(t('canvas.versionRestoreSuccess'));
    else toast.error(t('canvas.versionRestoreFailed'));
    await onEnd(isDone === true);
  };
  return (
    <ConfirmDialog
      open
      onOpenChange={onCancel}
      title={t('canvas.versionRestoreConfirmTitle')}
      description={t('canvas.versionRestoreConfirmDescription')}
      confirmButtonText={t('canvas.versionRestoreThisVersion')}
      confirmButtonLoading={isRestoring}
      keepOpenOnConfirm
      className={styles.confirmation}
      onConfirm={() => void run()}
    >
      <div className={styles.options}>
        <DiffOptions preferences={preferences} scopes={['full', 'nearby']} onChange={setPreferences} />
      </div>
      <div className={styles.difference} data-ui="canvas-version-restore-confirm.diff">
        <CanvasDiffViewer {...restore} {...preferences} />
      </div>
    </ConfirmDialog>
  );
}
