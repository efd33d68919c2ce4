import type { TeamRole } from '#shared/service-api/accounts.ts';
import styles from './person.module.css';
import { RoleAvatar } from './role-avatar.tsx';

interface PersonProps {
  username: string | null;
  email: string;
  role: TeamRole;
}

export function Person({ username, email, role }: PersonProps) {
  return (
    <div className={styles.person}>
      <RoleAvatar name={username || email} role={role} />
      <div className={styles.text}>
        <p className={styles.name}>{username || '-'}</p>
        <p className={styles.email}>{email || '-'}</p>
      </div>
    </div>
  );
}
