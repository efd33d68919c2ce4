import { useAtomValue, useSetAtom } from 'jotai';
import { useTranslation } from 'react-i18next';
import { ROLE_OPTIONS, type Role } from '../options.ts';
import { surveyStore } from '../store.ts';
import { SurveyOptions } from './survey-options.tsx';
import { SurveyStepLayout } from './survey-step-layout.tsx';

export function RoleStep() {
  const { t } = useTranslation('onboarding');
  const { role, roleEtc } = useAtomValue(surveyStore.onboardingDataAtom);
  const update = useSetAtom(surveyStore.updateDataAction);

  return (
    <SurveyStepLayout title={t('role.title')} subtitle={t('role.subtitle')}>
      <SurveyOptions<Role>
        label={t('role.title')}
        name="role"
        options={ROLE_OPTIONS}
        selected={role}
        onSelect={(value) => update({ role: value })}
        ownWords={{
          value: 'etc',
          label: t('role.etc'),
          placeholder: t('role.etcPlaceholder'),
          text: roleEtc,
          onTextChange: (text) => update({ roleEtc: text }),
        }}
      />
    </SurveyStepLayout>
  );
}
