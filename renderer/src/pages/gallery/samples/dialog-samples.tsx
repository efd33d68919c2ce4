/*
 * Opens the two kinds of dialog from buttons: a confirmation and a dialog with a form field. Each
 * has its own open flag, which its button sets and the dialog changes through `onOpenChange`.
 */
import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { Button } from '#renderer/shared/components/controls/button.tsx';
import { TextField } from '#renderer/shared/components/controls/text-field.tsx';
import { ConfirmDialog } from '#renderer/shared/components/dialogs/confirm-dialog.tsx';
import { Dialog } from '#renderer/shared/components/dialogs/dialog.tsx';
import { Sample, Section } from './sample.tsx';

export function DialogSamples() {
  const { t } = useTranslation(['common', 'admin', 'auth']);
  // The confirmation gets no handler for its confirm button, so nothing on this page hangs on the
  // answer.
  const [isAsking, setAsking] = useState(false);
  // Cleared in two ways: by the dialog itself, and by the footer button, which has to do so
  // explicitly.
  const [isOpen, setIsOpen] = useState(false);
  return (
    <Section title="Dialogs">
      <Sample name="dialog">
        <Button onClick={() => setAsking(true)}>confirm</Button>
        <Button onClick={() => setIsOpen(true)}>form</Button>
      </Sample>
      <ConfirmDialog
        open={isAsking}
        onOpenChange={setAsking}
        title={t('closeConfirm.title')}
        description={t('closeConfirm.description')}
        confirmButtonText={t('confirm')}
        confirmButtonVariant="danger"
      />
      <Dialog
        open={isOpen}
        onOpenChange={setIsOpen}
        title={t('admin:inviteMember')}
        footer={
          <Button variant="primary" onClick={() => setIsOpen(false)}>
            {t('confirm')}
          </Button>
        }
      >
        <TextField label={t('auth:email')} />
      </Dialog>
    </Section>
  );
}
