import { useEffect, useId, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { Button } from '#renderer/shared/components/controls/button.tsx';
import { TextArea } from '#renderer/shared/components/controls/text-area.tsx';
import { type FeedbackReport, feedbackReasons } from '#shared/service-api/feedback.ts';
import styles from './answer-rating.module.css';

interface ReportFormProps {
  onSubmit(report: FeedbackReport): void;
  onCancel(): void;
  isSaving: boolean;
}

export function ReportForm({ onSubmit, onCancel, isSaving }: ReportFormProps) {
  const { t } = useTranslation('chat', { keyPrefix: 'feedback' });
  const [reason, setReason] = useState<FeedbackReport['reason']>();
  const [comment, setComment] = useState('');
  const name = useId();
  const form = useRef<HTMLFormElement>(null);
  // The form opens below the answer, where it may be out of view.
  useEffect(() => {
    form.current?.querySelector('input')?.focus({ preventScroll: true });
    form.current?.scrollIntoView({ block: 'nearest' });
  }, []);
  return (
    <form
      ref={form}
      aria-label={t('reportTitle')}
      className={styles.form}
      onSubmit={(event) => {
        event.preventDefault();
        if (reason) onSubmit({ reason, comment });
      }}
    >
      <strong>{t('reportTitle')}</strong>
      <p>{t('reportDescription')}</p>
      <fieldset aria-label={t('reasonLabel')}>
        {feedbackReasons.map((each) => (
          <label key={each}>
            <input type="radio" name={name} checked={reason === each} onChange={() => setReason(each)} />
            {t(`reasons.${each}`)}
          </label>
        ))}
      </fieldset>
      <TextArea
        label={t('commentLabel')}
        placeholder={t('commentPlaceholder')}
        rows={2}
        maxLength={2000}
        value={comment}
        onChange={({ target }) => setComment(target.value)}
      />
      <div className={styles.ways}>
        <Button type="submit" size="small" className={styles.submit} disabled={!reason} loading={isSaving}>
          {t('submitReport')}
        </Button>
        <Button size="small" onClick={onCancel}>
          {t('cancel')}
        </Button>
      </div>
    </form>
  );
}
