import { useTranslation } from 'react-i18next';
import { Tooltip } from '#renderer/shared/components/popover/tooltip.tsx';
import type { CanvasViewState } from '../service/contract.ts';
import styles from './editor-toolbar.module.css';

const texts = { idle: 'saved', saving: 'saving', error: 'saveFailed' } as const;

export function SaveIndicator({ view }: { view: CanvasViewState }) {
  const { t } = useTranslation();
  const { saveStatus, snapshotStatus, saveError, isDirty } = view;
  if (saveStatus === 'streaming') return null;
  const isUnkept = saveStatus === 'idle' && snapshotStatus === 'error';
  // Edits that will soon be saved count as being saved.
  const isWaiting = saveStatus === 'idle' && isDirty;
  const status = isUnkept ? 'error' : isWaiting ? 'saving' : saveStatus;
  const message = status === 'error' && saveError;
  const explanation = message || (isUnkept && t('canvas.versionSnapshotFailed'));
  const text = (
    <span role="status" data-ui="canvas-save-indicator.status" data-status={status} className={styles.saved}>
      {message || t(`canvas.${texts[status]}`)}
    </span>
  );
  return (
    <div className={styles.status}>
      {explanation ? <Tooltip content={explanation}>{text}</Tooltip> : text}
    </div>
  );
}
