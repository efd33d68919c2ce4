import { useAtomValue } from 'jotai';
import type { ReactNode } from 'react';
import { useTranslation } from 'react-i18next';
import { projectIdAtom } from '#renderer/features/project/project.ts';
import { Button } from '#renderer/shared/components/controls/button.tsx';
import { useConfig } from '#renderer/shared/config/use-config.ts';
import { areUploadsHeld } from '#shared/settings/user-settings.ts';
import styles from './folder-notice.module.css';

/**
 * After damaged data has cost rules that kept documents from being uploaded, the folder waits for its user. Until then
 * this stands in place of its children, which tell how far the documents are.
 */
export function HeldUploadsNotice({ children }: { children: ReactNode }) {
  const { t } = useTranslation('project');
  const projectId = useAtomValue(projectIdAtom);
  const [rulesLostAt] = useConfig('sync.rulesLostAt');
  const [agreedAfter, agree] = useConfig(
    projectId === null ? null : `project.${projectId}.uploadsAgreedAfter`,
  );
  if (projectId === null || !areUploadsHeld(rulesLostAt, agreedAfter)) return children;
  return (
    <div role="alert" data-ui="held-uploads-notice.root" className={styles.notice}>
      <strong>{t('heldUploads.title')}</strong>
      <p>{t('heldUploads.description')}</p>
      <Button size="small" onClick={() => agree(rulesLostAt)}>
        {t('heldUploads.agree')}
      </Button>
    </div>
  );
}
