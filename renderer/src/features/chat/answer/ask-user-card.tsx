import { Check } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { Button } from '#renderer/shared/components/controls/button.tsx';
import type { AskUser } from '#shared/service-api/conversations.ts';
import styles from './ask-user-card.module.css';

interface AskUserCardProps {
  askUser: AskUser;
  /** The user's reply. Undefined until there is one. */
  answer: string | undefined;
  onAnswer(option: string): void;
}

/** The options for a question of the agent, and the one that was chosen. */
export function AskUserCard({ askUser: { options, accepts_text }, answer, onAnswer }: AskUserCardProps) {
  const { t } = useTranslation('chat', { keyPrefix: 'askUser' });
  const isAnswered = answer !== undefined;
  const isTyped = isAnswered && !options.includes(answer);
  const hint = isAnswered
    ? t(isTyped ? 'answeredFreeText' : 'answered')
    : t(accepts_text ? 'freeTextHint' : 'optionsOnlyHint');
  return (
    <fieldset className={styles.card} aria-label={t('title')}>
      {options.map((option) => (
        <Button
          key={option}
          disabled={isAnswered}
          aria-pressed={option === answer}
          className={styles.option}
          onClick={() => onAnswer(option)}
        >
          {option}
          {option === answer && <Check size={14} aria-hidden="true" />}
        </Button>
      ))}
      <p>{hint}</p>
    </fieldset>
  );
}
