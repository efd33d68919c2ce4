/*
 * Draws the side column of the team administration page from the user it is given: logo and title,
 * one tab, a session notice and the signed-in person at the foot. It fetches nothing itself. The
 * tab is marked as the current page and has no click handler.
 */
import { Users } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { SessionNotice } from '#renderer/shared/account/session-notice.tsx';
import { TorvanLogoIcon } from '#renderer/shared/components/icons/torvan-logo-icon.tsx';
import type { User } from '#shared/service-api/accounts.ts';
import { Person } from './person.tsx';
import styles from './team-admin-sidebar.module.css';

export function TeamAdminSidebar({ user }: { user: User }) {
  const { t } = useTranslation('admin');
  // A user without a team, or without a role in it, is shown as 'member' in the footer.
  const { username, email, team_plan: team } = user;
  return (
    <aside className={styles.sidebar}>
      <header className={styles.header}>
        <TorvanLogoIcon width={75} height={20} />
        <p>{t('pageTitle')}</p>
      </header>
      <nav className={styles.tabs}>
        <button type="button" aria-current="page">
          <Users size={16} aria-hidden="true" />
          {t('memberManagement')}
        </button>
      </nav>
      <div className={styles.notice}>
        <SessionNotice />
      </div>
      <footer className={styles.account}>
        <Person username={username} email={email} role={team?.my_role ?? 'member'} />
      </footer>
    </aside>
  );
}
