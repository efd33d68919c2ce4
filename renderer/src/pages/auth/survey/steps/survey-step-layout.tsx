import { useAtomValue, useSetAtom, useStore } from 'jotai';
import { type FormEvent, type ReactNode, useRef } from 'react';
import { useTranslation } from 'react-i18next';
import { Button } from '#renderer/shared/components/controls/button.tsx';
import { useFirstFocus } from '../../frame/use-first-focus.ts';
import { SURVEY_STEPS, surveyStore } from '../store.ts';
import { useEnterKey } from '../use-enter-key.ts';
import styles from './survey-step-layout.module.css';

interface SurveyStepLayoutProps {
  title: string;
  subtitle?: string;
  isSubmitting?: boolean;
  /** The next button. By default it leads to the next step. */
  onNext?: () => void;
  children: ReactNode;
}

/** The frame of a step. It is a form, so that Enter does in its fields what the next button does. */
export function SurveyStepLayout({
  title,
  subtitle,
  isSubmitting = false,
  onNext,
  children,
}: SurveyStepLayoutProps) {
  const { t } = useTranslation('onboarding');
  const stepNumber = SURVEY_STEPS.indexOf(useAtomValue(surveyStore.currentStepAtom)) + 1;
  const isValid = useAtomValue(surveyStore.isCurrentStepValidAtom);
  const goToNextStep = useSetAtom(surveyStore.goToNextStepAction);
  const goToPrevStep = useSetAtom(surveyStore.goToPrevStepAction);
  const store = useStore();
  const formRef = useRef<HTMLFormElement>(null);

  useFirstFocus(formRef);
  useEnterKey(() => formRef.current?.requestSubmit());

  const handleSubmit = (event: FormEvent) => {
    event.preventDefault();
    // Reads the store, since a fast key press arrives before React has rendered the last selection.
    if (store.get(surveyStore.isCurrentStepValidAtom) && !isSubmitting) (onNext ?? goToNextStep)();
  };

  return (
    <main className={styles.screen}>
      <form ref={formRef} noValidate className={styles.step} onSubmit={handleSubmit}>
        <div role="img" aria-label={`${stepNumber}/${SURVEY_STEPS.length}`} className={styles.progress}>
          {SURVEY_STEPS.map((step, index) => (
            <span key={step} className={index < stepNumber ? styles.done : undefined} />
          ))}
        </div>
        <header className={styles.header}>
          <h1>{title}</h1>
          {subtitle && <p>{subtitle}</p>}
        </header>
        {children}
        <footer className={styles.footer}>
          {stepNumber > 1 && <Button onClick={goToPrevStep}>{t('prev')}</Button>}
          <Button type="submit" variant="primary" disabled={!isValid} loading={isSubmitting}>
            {isSubmitting ? t('submitting') : t('next')}
          </Button>
        </footer>
      </form>
    </main>
  );
}
