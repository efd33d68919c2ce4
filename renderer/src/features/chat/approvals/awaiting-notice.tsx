import { useAtomValue } from 'jotai';
import { useTranslation } from 'react-i18next';
import { Button } from '#renderer/shared/components/controls/button.tsx';
import { viewedAwaitingAtom } from '../run/awaiting-calls.ts';
import { canShowQuestion, showQuestion } from '../run/tool-executors.ts';
import styles from './awaiting-notice.module.css';

/** Shows that the agent waits for an answer outside of the chat, with a button that leads there. */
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
