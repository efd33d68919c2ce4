import type { TeamRole } from '#shared/service-api/accounts.ts';
import styles from './role-avatar.module.css';

interface RoleAvatarProps {
  /** Gives its first letter. */
  name: string;
  /** Gives its colour. */
  role: TeamRole;
}

export function RoleAvatar({ name, role }: RoleAvatarProps) {
  return (
    <span aria-hidden="true" className={`${styles.avatar} ${styles[role]}`}>
      {[...name][0]}
    </span>
  );
}
