/*
 * Frames the fields passed as children in a dialog with a cancel and a submit button. It is open
 * for as long as it is mounted, so the owner closes it by unmounting it in onClose. Browser
 * validation is off, which leaves all checks and messages to onSubmit.
 */
import { type FormEvent, type ReactNode, useId } from 'react';
import { useTranslation } from 'react-i18next';
import { Button } from '#renderer/shared/components/controls/button.tsx';
import { Dialog } from '#renderer/shared/components/dialogs/dialog.tsx';
import styles from './editor.module.css';

interface ScheduledJobFormDialogProps {
  onClose: () => void;
  title: string;
  description: string;
  submitLabel: string;
  submitting: boolean;
  disabled?: boolean;
  /** Stands before the buttons. */
  note?: ReactNode;
  onSubmit: () => void;
  dataUi: string;
  children: ReactNode;
}

export function ScheduledJobFormDialog({
  onClose,
  title,
  description,
  submitLabel,
  submitting,
  disabled = false,
  note,
  onSubmit,
  dataUi,
  children,
}: ScheduledJobFormDialogProps) {
  const { t } = useTranslation('scheduledJobs');
  // The submit button stands in the footer, outside the form element; this id ties the two
  // together.
  const formId = useId();
  const submit = (event: FormEvent) => {
    // Without this the browser would submit the form itself and reload the page.
    event.preventDefault();
    // Guards the handler itself, so that no way of submitting starts a second request while one is
    // running.
    if (!submitting && !disabled) onSubmit();
  };
  return (
    <Dialog
      open
      onOpenChange={onClose}
      closeOnOutsideClick={false}
      title={title}
      description={description}
      className={styles.dialog}
      footer={
        <>
          {note && <span className={styles.note}>{note}</span>}
          <Button data-ui={`${dataUi}.cancel-button`} onClick={onClose}>
            {t('form.cancel')}
          </Button>
          <Button
            type="submit"
            form={formId}
            variant="primary"
            disabled={disabled}
            loading={submitting}
            data-ui={`${dataUi}.submit-button`}
          >
            {submitLabel}
          </Button>
        </>
      }
    >
      <form id={formId} noValidate className={styles.form} data-ui={dataUi} onSubmit={submit}>
        {children}
      </form>
    </Dialog>
  );
}
