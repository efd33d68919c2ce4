import { useAtomValue } from 'jotai';
import { useTranslation } from 'react-i18next';
import { Button } from '#renderer/shared/components/controls/button.tsx';
import { viewedAwaitingAtom } from '../run/awaiting-calls.ts';
import { canShowQuestion, showQuestion } from '../run/tool-executors.ts';
import styles from './awaiting-notice.module.css';

/** Leads to a question that the agent asks outside of the chat, whatever stands in front of it. */
export function AwaitingNotice() {
  const { t } = useTranslation(['content', 'browser']);
  const call = useAtomValue(viewedAwaitingAtom);
  if (!call || !canShowQuestion(call)) return null;
  return (
    <div role="status" className={styles.notice}>
      <p>{t('content:mainContent.browser.waitingConfirmation')}</p>
      <Button size="small" onClick={() => showQuestion(call)}>
        {t('browser:bar.showApproval')}
      </Button>
    </div>
  );
}
