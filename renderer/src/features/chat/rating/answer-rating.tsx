import { Check, ThumbsDown, ThumbsUp } from 'lucide-react';
import { useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { IconButton } from '#renderer/shared/components/controls/icon-button.tsx';
import styles from './answer-rating.module.css';
import { ReportForm } from './report-form.tsx';
import { useFeedback } from './use-feedback.ts';

interface AnswerRatingProps {
  conversationId: string;
  /** The index of the answer among the messages. */
  message: number;
}

const icons = { up: ThumbsUp, down: ThumbsDown };

/**
 * The buttons to rate an answer. They always take up space, but are visible only while the pointer or the focus is
 * near.
 */
export function AnswerRating({ conversationId, message }: AnswerRatingProps) {
  const { t } = useTranslation('chat', { keyPrefix: 'feedback' });
  const { isAsked, hasFailed, feedback, isSaving, save } = useFeedback(conversationId, message);
  const [isReporting, setIsReporting] = useState(false);
  const dislike = useRef<HTMLButtonElement>(null);
  if (!isAsked) return null;
  const rating = feedback?.rating ?? null;
  const isDisliked = rating === 'down';
  /** The focus returns to the rating, because the focused button disappears with the form. */
  const closeReport = () => {
    setIsReporting(false);
    dislike.current?.focus();
  };
  return (
    <>
      <div className={styles.rating} data-ui="chat.rating">
        {hasFailed ? (
          <span className={styles.note}>{t('loadFailed')}</span>
        ) : (
          (['up', 'down'] as const).map((value) => {
            const Icon = icons[value];
            return (
              <IconButton
                key={value}
                ref={value === 'down' ? dislike : undefined}
                label={t(value)}
                icon={<Icon size={14} aria-hidden="true" />}
                aria-pressed={rating === value}
                // A disabled button would lose the focus.
                aria-disabled={isSaving || undefined}
                className={styles.button}
                onClick={() => {
                  if (isSaving) return;
                  setIsReporting(false);
                  save({ rating: rating === value ? null : value });
                }}
              />
            );
          })
        )}
        {isDisliked && !feedback?.report && !isReporting && (
          <button type="button" className={styles.report} onClick={() => setIsReporting(true)}>
            {t('report')}
          </button>
        )}
        {isDisliked && feedback?.report && (
          <span className={styles.note}>
            <Check size={14} aria-hidden="true" />
            {t('reported')}
          </span>
        )}
      </div>
      {isDisliked && isReporting && (
        <ReportForm
          onCancel={closeReport}
          onSubmit={(report) => {
            save({ rating: 'down', report }, { onSuccess: closeReport });
          }}
          isSaving={isSaving}
        />
      )}
    </>
  );
}
