import { atom, useAtomValue } from 'jotai';
import { useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { viewingChatIdAtom } from '#renderer/features/layout/viewing-chat.ts';
import buttonStyles from '#renderer/shared/components/controls/icon-button.module.css';
import { Popover } from '#renderer/shared/components/popover/popover.tsx';
import { useGetConversation } from '../conversations/conversation-api.ts';
import { chatStatusAtom, viewedRunAtom } from '../run/chat-runs.ts';
import styles from './context-usage.module.css';

const runningUsageAtom = atom((get) => get(viewedRunAtom)?.aiMessage.usage);

/** Shows how full the context of the language model is. Nothing where its server doesn't tell. */
export function ContextUsage() {
  const { t, i18n } = useTranslation('chat', { keyPrefix: 'contextUsage' });
  const { data } = useGetConversation({ id: useAtomValue(viewingChatIdAtom) });
  const latest = data?.messages.findLast(({ usage }) => usage)?.usage;
  const usage = useAtomValue(runningUsageAtom) ?? latest;
  const isRunning = useAtomValue(chatStatusAtom) !== 'idle';
  const buttonRef = useRef<HTMLButtonElement>(null);
  const [isOpen, setIsOpen] = useState(false);
  if (!usage?.context_tokens) return null;

  const { input_tokens: input, context_tokens: total, measured_at: measuredAt } = usage;
  const used = Math.min(100, Math.round((100 * input) / total));
  const share = t('usedAndRemaining', { used, remaining: 100 - used });
  const counts = new Intl.NumberFormat(i18n.language);
  const time = new Date(measuredAt).toLocaleString(i18n.language, {
    dateStyle: 'medium',
    timeStyle: 'short',
  });
  return (
    <>
      <button
        ref={buttonRef}
        type="button"
        aria-label={`${t('label')}: ${share}`}
        aria-expanded={isOpen}
        className={buttonStyles.button}
        onClick={() => setIsOpen(!isOpen)}
      >
        <svg viewBox="0 0 16 16" width={16} height={16} className={styles.gauge} aria-hidden="true">
          <circle cx="8" cy="8" r="6.25" />
          <circle cx="8" cy="8" r="2" pathLength={100} strokeDasharray={`${used} 100`} />
        </svg>
      </button>
      <Popover
        open={isOpen}
        onClose={() => setIsOpen(false)}
        triggerRef={buttonRef}
        align="end"
        label={t('label')}
      >
        <div className={styles.details}>
          <strong>{isRunning ? t('label') : t('lastRun')}</strong>
          <p>{share}</p>
          <p>{t('input', { input: counts.format(input), total: counts.format(total) })}</p>
          <p>{t('measured', { time })}</p>
          {usage.is_compacted && <p>{t('completed')}</p>}
        </div>
      </Popover>
    </>
  );
}
