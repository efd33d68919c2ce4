import { Check, ChevronDown } from 'lucide-react';
import { useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { moveOptionFocus } from '#renderer/shared/components/controls/move-option-focus.ts';
import { Popover } from '#renderer/shared/components/popover/popover.tsx';
import type { AssignableRole } from '#shared/service-api/teams.ts';
import styles from './role-select.module.css';

const roles: readonly AssignableRole[] = ['admin', 'member'];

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
        <div role="listbox" tabIndex={-1} aria-label={t('role')} onKeyDown={moveOptionFocus}>
          {roles.map((role) => (
            <button
              key={role}
              type="button"
              role="option"
              aria-selected={role === value}
              tabIndex={role === value ? 0 : -1}
              className={styles.option}
              onClick={() => {
                close();
                onChange(role);
              }}
            >
              {labels[role]}
              {role === value && <Check size={14} aria-hidden="true" />}
            </button>
          ))}
        </div>
      </Popover>
    </>
  );
}
