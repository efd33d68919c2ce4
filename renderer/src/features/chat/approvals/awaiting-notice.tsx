import { useAtomValue } from 'jotai';
import { useTranslation } from 'react-i18next';
import { Banner } from '#renderer/shared/components/feedback/banner.tsx';
import { viewedAwaitingAtom } from '../run/awaiting-calls.ts';
import { canShowQuestion, showQuestion } from '../run/tool-executors.ts';

/** Shows that the agent waits for an answer outside of the chat, with a button that leads there. */
export function AwaitingNotice() {
  const { t } = useTranslation(['content', 'browser']);
  const call = useAtomValue(viewedAwaitingAtom);
  if (!call || !canShowQuestion(call)) return null;
  return (
    <Banner action={t('browser:bar.showApproval')} onAction={() => showQuestion(call)}>
      {t('content:mainContent.browser.waitingConfirmation')}
    </Banner>
  );
}
