import { ChevronDown } from 'lucide-react';
import { useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { OptionList } from '#renderer/shared/components/controls/option-list.tsx';
import { Popover } from '#renderer/shared/components/popover/popover.tsx';
import type { AssignableRole } from '#shared/service-api/teams.ts';
import styles from './role-select.module.css';

interface RoleSelectProps {
  value: AssignableRole;
  /** Also called when the current role is chosen again. */
  onChange: (role: AssignableRole) => void;
  className?: string;
}

export function RoleSelect({ value, onChange, className = '' }: RoleSelectProps) {
  const { t } = useTranslation('admin');
  const [isOpen, setIsOpen] = useState(false);
  const buttonRef = useRef<HTMLButtonElement>(null);
  const labels = { admin: t('roleAdmin'), member: t('roleMember') };
  const options = (['admin', 'member'] as const).map((role) => ({ value: role, label: labels[role] }));
  const close = () => setIsOpen(false);

  return (
    <>
      <button
        ref={buttonRef}
        type="button"
        aria-haspopup="listbox"
        aria-expanded={isOpen}
        aria-label={`${t('role')}: ${labels[value]}`}
        className={`${styles.button} ${className}`}
        onClick={() => setIsOpen(!isOpen)}
      >
        {labels[value]}
        <ChevronDown size={14} aria-hidden="true" />
      </button>
      <Popover open={isOpen} onClose={close} triggerRef={buttonRef} label={t('role')}>
        <OptionList
          aria-label={t('role')}
          className={styles.list}
          options={options}
          current={value}
          onChoose={(role) => {
            close();
            onChange(role);
          }}
        />
      </Popover>
    </>
  );
}
