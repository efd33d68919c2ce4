import { ShieldCheck, ShieldOff, SlidersHorizontal } from 'lucide-react';
import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { Checkbox } from '#renderer/shared/components/controls/checkbox.tsx';
import { IconButton } from '#renderer/shared/components/controls/icon-button.tsx';
import { StateLabel } from '#renderer/shared/components/feedback/state-label.tsx';
import type { CodeSessionInfo, FolderAccess } from '#shared/ipc/namespaces/code.ts';
import styles from './access-bar.module.css';

interface AccessBarProps {
  session: CodeSessionInfo;
  isBusy: boolean;
  onChange(access: FolderAccess): void;
}

/** Shows whether the agent runs in a sandbox, and what it may read besides its folder. */
export function AccessBar({ session: { sandboxed, access }, isBusy, onChange }: AccessBarProps) {
  const { t } = useTranslation('code');
  const [isOpen, setIsOpen] = useState(false);
  const Shield = sandboxed ? ShieldCheck : ShieldOff;
  return (
    <>
      <div data-ui="code.sandbox" className={`${styles.bar} ${sandboxed ? '' : styles.off}`}>
        <Shield size={14} aria-hidden="true" />
        <p title={sandboxed ? t('sandbox.on') : undefined}>{t(sandboxed ? 'sandbox.on' : 'sandbox.off')}</p>
        {access.envFiles && <StateLabel tone="bad">{t('access.envOn')}</StateLabel>}
        {access.aws && <StateLabel tone="bad">{t('access.awsOn')}</StateLabel>}
        {sandboxed && (
          <IconButton
            data-ui="code.access.toggle"
            label={t('access.button')}
            icon={<SlidersHorizontal size={16} />}
            aria-expanded={isOpen}
            onClick={() => setIsOpen(!isOpen)}
          />
        )}
      </div>
      {sandboxed && isOpen && (
        <div data-ui="code.access" className={styles.access}>
          {(['envFiles', 'aws'] as const).map((key) => (
            <Checkbox
              key={key}
              data-ui={`code.access.${key}`}
              checked={access[key]}
              disabled={isBusy}
              onChange={() => onChange({ ...access, [key]: !access[key] })}
            >
              {t(`access.${key}`)}
            </Checkbox>
          ))}
          <p>{t('access.warning')}</p>
        </div>
      )}
    </>
  );
}
