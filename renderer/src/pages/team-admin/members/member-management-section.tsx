import { UserPlus } from 'lucide-react';
import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { hasFailed } from '#renderer/shared/account/query-client.tsx';
import { Button } from '#renderer/shared/components/controls/button.tsx';
import { Pending } from '#renderer/shared/components/feedback/pending.tsx';
import type { TeamRole } from '#shared/service-api/accounts.ts';
import { teamAdminApi } from '../api.ts';
import { InviteMembersDialog } from '../invite/invite-members-dialog.tsx';
import styles from './member-management-section.module.css';
import { MemberTable } from './member-table.tsx';

interface MemberManagementSectionProps {
  teamId: number;
  myRole: TeamRole;
  myEmail: string;
}

export function MemberManagementSection({ teamId, myRole, myEmail }: MemberManagementSectionProps) {
  const { t } = useTranslation(['admin', 'common']);
  const query = teamAdminApi.useGetTeamMembers(teamId);
  const { data, isPending, refetch } = query;
  const [isInviting, setIsInviting] = useState(false);

  return (
    <section className={styles.section}>
      <h1>{t('memberManagement')}</h1>
      <div className={styles.summary}>
        <p>{t('totalMembers', { count: data?.total_count ?? 0 })}</p>
        <Button variant="primary" onClick={() => setIsInviting(true)}>
          <UserPlus size={16} />
          {t('inviteMember')}
        </Button>
      </div>
      <MemberTable members={data?.members ?? []} teamId={teamId} myRole={myRole} myEmail={myEmail} />
      {isPending && !hasFailed(query) && (
        <div className={styles.notice}>
          <Pending />
        </div>
      )}
      {hasFailed(query) && (
        <div className={styles.notice}>
          <p role="alert">{t('membersLoadFailed')}</p>
          <Button onClick={() => void refetch()}>{t('common:retry')}</Button>
        </div>
      )}
      {isInviting && <InviteMembersDialog teamId={teamId} onClose={() => setIsInviting(false)} />}
    </section>
  );
}
