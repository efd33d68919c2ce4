import { useTranslation } from 'react-i18next';
import { CompactSelect } from '#renderer/shared/components/controls/compact-select.tsx';
import type { AssignableRole } from '#shared/service-api/teams.ts';

interface RoleSelectProps {
  value: AssignableRole;
  onChange: (role: AssignableRole) => void;
  className?: string;
}

export function RoleSelect(props: RoleSelectProps) {
  const { t } = useTranslation('admin');
  const options = [
    { value: 'admin', label: t('roleAdmin') },
    { value: 'member', label: t('roleMember') },
  ] as const;
  return <CompactSelect ariaLabel={t('role')} options={options} {...props} />;
}
