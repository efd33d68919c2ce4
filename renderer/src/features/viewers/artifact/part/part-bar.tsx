import type { ReactNode } from 'react';
import { useTranslation } from 'react-i18next';
import { Button } from '#renderer/shared/components/controls/button.tsx';
import styles from './part-bar.module.css';

interface PartBarProps {
  /** Shows or takes the part. */
  children: ReactNode;
  onAttach(): void;
}

/** Above a created file: the part of it that the next question is to change. */
export function PartBar({ children, onAttach }: PartBarProps) {
  const { t } = useTranslation('chat');
  return (
    <form
      className={styles.bar}
      aria-label={t('fileRevisionScope')}
      onSubmit={(event) => {
        event.preventDefault();
        onAttach();
      }}
    >
      <span className={styles.label}>{t('fileRevisionScope')}</span>
      {children}
      <Button
        type="submit"
        size="small"
        // Leaves the selection in the file.
        onMouseDown={(event) => event.preventDefault()}
      >
        {t('fileRevisionAttach')}
      </Button>
    </form>
  );
}
