import { UserMinus } from 'lucide-react';
import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { toast } from 'sonner';
import { IconButton } from '#renderer/shared/components/controls/icon-button.tsx';
import { errorText } from '#renderer/shared/errors/error-text.ts';
import { areaLog } from '#shared/log/area-log.ts';
import type { TeamRole } from '#shared/service-api/accounts.ts';
import type { AssignableRole, TeamMember } from '#shared/service-api/teams.ts';
import { teamAdminApi } from '../api.ts';
import { RoleAvatar } from '../role-avatar.tsx';
import { RoleSelect } from '../role-select.tsx';
import styles from './member-table.module.css';
import { RemoveMemberConfirmDialog } from './remove-member-confirm-dialog.tsx';

const log = areaLog('ADMIN');

interface MemberTableProps {
  members: readonly TeamMember[];
  teamId: number;
  myRole: TeamRole;
  myEmail: string;
}

export function MemberTable({ members, teamId, myRole, myEmail }: MemberTableProps) {
  const { t } = useTranslation('admin');
  const { mutateAsync: updateRole } = teamAdminApi.useUpdateMemberRole();
  const { mutateAsync: removeMember, isPending: isRemoving } = teamAdminApi.useRemoveMember();
  const [leaving, setLeaving] = useState<TeamMember | null>(null);
  const closeDialog = () => setLeaving(null);

  /** Of each change, also when another one has begun meanwhile. */
  const tellOutcome = (change: Promise<unknown>, success: string, failure: string) =>
    change.then(
      () => toast.success(success),
      (error) => {
        log.warn(`${failure}:`, error);
        toast.error(errorText(error));
      },
    );
  const changeRole = (memberId: number, role: AssignableRole) =>
    void tellOutcome(updateRole({ teamId, memberId, role }), t('roleChanged'), '역할 변경 실패');
  const remove = async (memberId: number) => {
    await tellOutcome(removeMember({ teamId, memberId }), t('memberRemoved'), '멤버 삭제 실패');
    closeDialog();
  };

  return (
    <>
      <table className={styles.table}>
        <thead>
          <tr>
            <th>{t('name')}</th>
            <th>{t('email')}</th>
            <th>{t('role')}</th>
            <th>{t('status')}</th>
            <td />
          </tr>
        </thead>
        <tbody>
          {members.map((member) => (
            <MemberRow
              key={member.id}
              member={member}
              isMe={member.email === myEmail}
              isManageable={isManageable(member.role, myRole)}
              onChangeRole={(role) => changeRole(member.id, role)}
              onRemove={() => setLeaving(member)}
            />
          ))}
        </tbody>
      </table>
      <RemoveMemberConfirmDialog
        member={leaving}
        isPending={isRemoving}
        onConfirm={remove}
        onClose={closeDialog}
      />
    </>
  );
}

interface MemberRowProps {
  member: TeamMember;
  isMe: boolean;
  isManageable: boolean;
  onChangeRole: (role: AssignableRole) => void;
  onRemove: () => void;
}

function MemberRow({ member, isMe, isManageable, onChangeRole, onRemove }: MemberRowProps) {
  const { t } = useTranslation('admin');
  const { username, email, role } = member;
  return (
    <tr>
      <td>
        <div className={styles.name}>
          <RoleAvatar name={username || email} role={role} />
          <span>{username || '-'}</span>
          {isMe && <span className={styles.me}>me</span>}
        </div>
      </td>
      <td className={styles.email}>{email}</td>
      <td>
        {isManageable && role !== 'owner' ? (
          <RoleSelect value={role} onChange={onChangeRole} className={styles.role} />
        ) : (
          t(role === 'owner' ? 'roleOwner' : 'roleAdmin')
        )}
      </td>
      <td>
        <span className={styles.active}>{t('statusActive')}</span>
      </td>
      <td>
        {isManageable && (
          <IconButton label={t('removeMemberButton')} icon={<UserMinus size={16} />} onClick={onRemove} />
        )}
      </td>
    </tr>
  );
}

/** Whom the page offers to change. The service decides in the end. */
function isManageable(memberRole: TeamRole, myRole: TeamRole): boolean {
  return memberRole !== 'owner' && !(memberRole === 'admin' && myRole === 'admin');
}
