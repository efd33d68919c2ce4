/*
 * Shows the team administration page once the signed-in user is known. The outer component puts
 * the query provider in place, the middle one runs the user query beneath it, and the inner one
 * lays out sidebar and member list from the result.
 */
import { useTranslation } from 'react-i18next';
import { MissingUser } from '#renderer/shared/account/missing-user.tsx';
import { QueryProvider } from '#renderer/shared/account/query-client.tsx';
import { userApi } from '#renderer/shared/account/user-api.ts';
import { useDocumentTitle } from '#renderer/shared/use-document-title.ts';
import type { User } from '#shared/service-api/accounts.ts';
import { MemberManagementSection } from './members/member-management-section.tsx';
import styles from './team-admin-page.module.css';
import { TeamAdminSidebar } from './team-admin-sidebar.tsx';

export function TeamAdminPage() {
  const { t } = useTranslation('admin');
  useDocumentTitle(t('pageTitle'));
  return (
    <QueryProvider>
      <SignedInPage />
    </QueryProvider>
  );
}

function SignedInPage() {
  const query = userApi.useUser();
  // Data alone decides: without a user, MissingUser gets the whole query to present.
  if (query.data) return <TeamAdminLayout user={query.data} />;
  return (
    <div className={styles.pending}>
      <MissingUser query={query} />
    </div>
  );
}

function TeamAdminLayout({ user }: { user: User }) {
  // A user without a team, or without a role in it, still gets the sidebar, but the main area
  // stays empty.
  const { team_plan: team, email } = user;
  return (
    <div className={styles.layout}>
      <TeamAdminSidebar user={user} />
      <main className={styles.content}>
        {team?.my_role && (
          <MemberManagementSection teamId={team.team_id} myRole={team.my_role} myEmail={email} />
        )}
      </main>
    </div>
  );
}
