import { X } from 'lucide-react';
import type { ClipboardEvent } from 'react';
import { useTranslation } from 'react-i18next';
import { IconButton } from '#renderer/shared/components/controls/icon-button.tsx';
import { TextField } from '#renderer/shared/components/controls/text-field.tsx';
import type { AssignableRole } from '#shared/service-api/teams.ts';
import { RoleSelect } from '../role-select.tsx';
import styles from './invite-row.module.css';
import { type InviteRowState, splitAddresses } from './invite-rows.ts';

interface InviteRowProps {
  row: InviteRowState;
  onEmailChange: (email: string) => void;
  onRoleChange: (role: AssignableRole) => void;
  /** Several addresses at once. */
  onPaste: (addresses: string[]) => void;
  /** Absent for the only row. */
  onRemove?: () => void;
}

export function InviteRow({ row, onEmailChange, onRoleChange, onPaste, onRemove }: InviteRowProps) {
  const { t } = useTranslation(['admin', 'common']);
  const handlePaste = (event: ClipboardEvent) => {
    const addresses = splitAddresses(event.clipboardData.getData('text'));
    if (addresses.length < 2) return;
    event.preventDefault();
    onPaste(addresses);
  };
  return (
    <li className={styles.row}>
      <TextField
        type="email"
        label={t('inviteEmailLabel')}
        labelHidden
        placeholder="name@example.com"
        value={row.email}
        onChange={(event) => onEmailChange(event.target.value)}
        onPaste={handlePaste}
      />
      <RoleSelect value={row.role} onChange={onRoleChange} className={styles.role} />
      {onRemove && <IconButton label={t('removeMemberButton')} icon={<X size={16} />} onClick={onRemove} />}
    </li>
  );
}
