import { useAtomValue, useSetAtom } from 'jotai';
import { useTranslation } from 'react-i18next';
import { JTBD_OPTIONS } from '../options.ts';
import { surveyStore } from '../store.ts';
import { SurveyOptions } from './survey-options.tsx';
import { SurveyStepLayout } from './survey-step-layout.tsx';

export function JtbdStep() {
  const { t } = useTranslation('onboarding');
  const { jtbd } = useAtomValue(surveyStore.onboardingDataAtom);
  const update = useSetAtom(surveyStore.updateDataAction);
  return (
    <SurveyStepLayout title={t('jtbd.title')} subtitle={t('jtbd.subtitle')}>
      <SurveyOptions
        label={t('jtbd.title')}
        name="jtbd"
        options={JTBD_OPTIONS}
        selected={jtbd}
        onSelect={(value) => update({ jtbd: value })}
      />
    </SurveyStepLayout>
  );
}
