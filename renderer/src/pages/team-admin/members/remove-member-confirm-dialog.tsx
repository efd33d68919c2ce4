import { useTranslation } from 'react-i18next';
import { ConfirmDialog } from '#renderer/shared/components/dialogs/confirm-dialog.tsx';
import { AlertIcon } from '#renderer/shared/components/icons/alert-icon.tsx';
import type { TeamMember } from '#shared/service-api/teams.ts';
import { Person } from '../person.tsx';

interface RemoveMemberConfirmDialogProps {
  /** Whom the question is about; null for no question. */
  member: TeamMember | null;
  isPending: boolean;
  onConfirm: (memberId: number) => void;
  onClose: () => void;
}

export function RemoveMemberConfirmDialog({
  member,
  isPending,
  onConfirm,
  onClose,
}: RemoveMemberConfirmDialogProps) {
  const { t } = useTranslation('admin');
  return (
    <ConfirmDialog
      open={member !== null}
      onOpenChange={onClose}
      icon={<AlertIcon size={20} />}
      title={t('removeMemberConfirmTitle')}
      description={t('removeMemberConfirmDesc')}
      confirmButtonText={t('removeMemberButton')}
      confirmButtonVariant="danger"
      confirmButtonLoading={isPending}
      keepOpenOnConfirm
      onConfirm={() => member && onConfirm(member.id)}
    >
      {member && <Person {...member} />}
    </ConfirmDialog>
  );
}
