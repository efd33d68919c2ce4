import { useAtomValue, useSetAtom } from 'jotai';
import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { isDone } from '#renderer/shared/errors/ipc-failure.ts';
import { areaLog } from '#shared/log/area-log.ts';
import { goOnAction } from '../auth-atoms.ts';
import { usePendingAction } from '../frame/use-pending-action.ts';
import { onboardingSurveyApi } from './api.ts';
import styles from './onboarding-survey.module.css';
import { ChannelStep } from './steps/channel-step.tsx';
import { JtbdStep } from './steps/jtbd-step.tsx';
import { ProfileStep } from './steps/profile-step.tsx';
import { RoleStep } from './steps/role-step.tsx';
import { type OnboardingAnswers, surveyStore } from './store.ts';

const log = areaLog('ONBOARDING');

/** The questions for a new account. After the last one the application opens, even if the answers could not be sent. */
export function OnboardingSurvey() {
  const { t } = useTranslation('onboarding');
  const step = useAtomValue(surveyStore.currentStepAtom);
  const data = useAtomValue(surveyStore.onboardingDataAtom);
  const reset = useSetAtom(surveyStore.resetOnboardingAction);
  const goOn = useSetAtom(goOnAction);
  const [isLeaving, setIsLeaving] = useState(false);

  const [submit, isSubmitting] = usePendingAction(async () => {
    // Each step requires an answer.
    await onboardingSurveyApi.submitAllSurveys(data as OnboardingAnswers);
    log.info('설문 완료, 메인 앱으로 이동');
    setIsLeaving(true);
    const result = await window.torvan.auth.onLoginSuccess({ isSurveyDone: true });
    if (isDone(result)) {
      reset();
      goOn(result.data);
      return;
    }
    log.error('설문 제출 실패', result.error);
    setIsLeaving(false);
  });

  if (isLeaving) return <main className={styles.leaving}>{t('submitting')}</main>;
  switch (step) {
    case 'jtbd':
      return <JtbdStep />;
    case 'profile':
      return <ProfileStep />;
    case 'channel':
      return <ChannelStep isSubmitting={isSubmitting} onSubmit={submit} />;
    default:
      return <RoleStep />;
  }
}
