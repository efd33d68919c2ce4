import { useAtomValue } from 'jotai';
import { useLayoutEffect } from 'react';
import { useTranslation } from 'react-i18next';
import { HomeComposer } from '#renderer/features/chat/composer/home-composer.tsx';
import { QuickActionGrid } from '#renderer/features/chat/quick-actions/quick-action-grid.tsx';
import { composers } from '#renderer/features/composer/composer.ts';
import { rightSidebarStateAtom, showChat } from '#renderer/features/layout/layout.ts';
import { isChatModeAtom } from '#renderer/features/layout/workspace-mode.ts';
import { IntegratedSourceSummary } from '../project/integrated/integrated-source-summary.tsx';
import { ProjectDropdown } from '../project/integrated/project-dropdown.tsx';
import styles from './home.module.css';

/** Where a question begins. */
export function ProjectHome() {
  const { t } = useTranslation('content');
  const isBehindChat = useAtomValue(rightSidebarStateAtom) === 'maximized';
  const isOnView = useAtomValue(isChatModeAtom);
  // Whoever comes here can type at once, and goes on typing in the chat: a hidden field would take no more keys.
  useLayoutEffect(() => {
    if (isOnView) composers[isBehindChat ? 'chatWindow' : 'home'].requestFocus();
  }, [isBehindChat, isOnView]);
  return (
    <div className={`${styles.home} ${styles.asking}`}>
      <h1>{t('mainContent.searchPrompt')}</h1>
      <div className={styles.where}>
        {t('mainContent.switchProjectGuide')}
        <ProjectDropdown />
        <IntegratedSourceSummary />
      </div>
      <HomeComposer onShowChat={showChat} />
      <QuickActionGrid onSelect={showChat} />
    </div>
  );
}
