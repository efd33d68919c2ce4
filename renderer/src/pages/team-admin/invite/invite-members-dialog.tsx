import { Plus } from 'lucide-react';
import { type FormEvent, useId, useRef, useState } from 'react';
import { flushSync } from 'react-dom';
import { useTranslation } from 'react-i18next';
import { toast } from 'sonner';
import { Button } from '#renderer/shared/components/controls/button.tsx';
import { Dialog } from '#renderer/shared/components/dialogs/dialog.tsx';
import { teamAdminApi } from '../api.ts';
import styles from './invite-members-dialog.module.css';
import { InviteRow } from './invite-row.tsx';
import { createRow, type InviteRowState, pasteAddresses, updateRow, validEntries } from './invite-rows.ts';
import { sendInvitations } from './send-invitations.ts';

/** Long enough to read which addresses were refused. */
const FAILURE_TOAST_MS = 12_000;

interface InviteMembersDialogProps {
  teamId: number;
  onClose: () => void;
}

export function InviteMembersDialog({ teamId, onClose }: InviteMembersDialogProps) {
  const { t } = useTranslation('admin');
  const formId = useId();
  const listRef = useRef<HTMLUListElement>(null);
  const { mutateAsync: addTeamMembers } = teamAdminApi.useAddTeamMembers();
  const [rows, setRows] = useState<readonly InviteRowState[]>(() => [createRow('', 'admin')]);
  const [isRunning, setIsRunning] = useState(false);
  const entries = validEntries(rows);

  /** The keyboard goes on in the row that has come, or that has taken the place of one that went. */
  const changeRows = (changed: readonly InviteRowState[], focusedIndex: number) => {
    flushSync(() => setRows(changed));
    listRef.current?.querySelectorAll('input')[focusedIndex]?.focus();
  };
  const removeRow = (index: number) => changeRows(rows.toSpliced(index, 1), Math.min(index, rows.length - 2));

  const invite = async () => {
    setIsRunning(true);
    const { added, failed } = await sendInvitations(entries, (request) =>
      addTeamMembers({ teamId, ...request }),
    );
    if (added.length > 0) toast.success(t('inviteSuccess'));
    if (failed.length > 0) {
      toast.error([t('inviteFailed'), ...failed].join('\n'), { duration: FAILURE_TOAST_MS });
    }
    onClose();
  };
  const handleSubmit = (event: FormEvent) => {
    event.preventDefault();
    if (entries.length > 0 && !isRunning) void invite();
  };

  return (
    <Dialog
      open
      dismissable={!isRunning}
      onOpenChange={onClose}
      closeOnOutsideClick={false}
      title={t('inviteMember')}
      footer={
        <Button
          type="submit"
          form={formId}
          variant="primary"
          disabled={entries.length === 0}
          loading={isRunning}
        >
          {entries.length > 0 ? t('inviteMemberCount', { count: entries.length }) : t('inviteMember')}
        </Button>
      }
    >
      <form id={formId} noValidate onSubmit={handleSubmit}>
        <div className={styles.labels} aria-hidden="true">
          <span>{t('inviteEmailLabel')}</span>
          <span>{t('inviteRoleLabel')}</span>
        </div>
        <ul ref={listRef} className={styles.rows}>
          {rows.map((row, index) => (
            <InviteRow
              key={row.id}
              row={row}
              onEmailChange={(email) => setRows(updateRow(rows, row.id, { email }))}
              onRoleChange={(role) => setRows(updateRow(rows, row.id, { role }))}
              onPaste={(addresses) => setRows(pasteAddresses(rows, row.id, addresses))}
              onRemove={rows.length > 1 ? () => removeRow(index) : undefined}
            />
          ))}
        </ul>
        <Button
          variant="ghost"
          size="small"
          className={styles.add}
          onClick={() => changeRows([...rows, createRow()], rows.length)}
        >
          <Plus size={16} />
          {t('addRow')}
        </Button>
      </form>
    </Dialog>
  );
}
