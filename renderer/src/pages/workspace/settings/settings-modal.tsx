/*
 * Binds the settings modal to a shared atom, so other code can open it without a reference to this
 * component. Closing by the modal itself and by the dialog's back button both write to that atom.
 */
import { useAtom } from 'jotai';
import { Suspense } from 'react';
import { useTranslation } from 'react-i18next';
import { isSettingsOpenAtom } from '#renderer/features/layout/is-settings-open.ts';
import { Modal } from '#renderer/shared/components/dialogs/modal.tsx';
import { ErrorBoundary } from '#renderer/shared/components/feedback/error-boundary.tsx';
import { loadLater } from '#renderer/shared/load-later.tsx';
import styles from './settings-modal.module.css';

/**
 * The dynamic import keeps the dialog and its sections out of the code loaded at first; a static
 * import of the same module here would undo that.
 */
const SettingsDialog = loadLater(async () => (await import('./settings-dialog.tsx')).SettingsDialog);

/** Stands ready for whatever sets `isSettingsOpenAtom`. */
export function SettingsModal() {
  const { t } = useTranslation();
  const [isOpen, setIsOpen] = useAtom(isSettingsOpenAtom);
  return (
    <Modal open={isOpen} onOpenChange={setIsOpen} label={t('settings')} className={styles.modal}>
      <ErrorBoundary name="settings">
        <Suspense>
          <SettingsDialog onClose={() => setIsOpen(false)} />
        </Suspense>
      </ErrorBoundary>
    </Modal>
  );
}
