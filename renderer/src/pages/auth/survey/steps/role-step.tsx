import { useAtomValue, useSetAtom } from 'jotai';
import { useTranslation } from 'react-i18next';
import { ROLE_OPTIONS, type Role, roles } from '../options.ts';
import { surveyStore } from '../store.ts';
import { SurveyOptionWithInput } from './survey-option-with-input.tsx';
import { SurveyOptions } from './survey-options.tsx';
import { SurveyStepLayout } from './survey-step-layout.tsx';

export function RoleStep() {
  const { t } = useTranslation('onboarding');
  const { role, roleEtc } = useAtomValue(surveyStore.onboardingDataAtom);
  const update = useSetAtom(surveyStore.updateDataAction);
  const select = (value: Role) => update(value === 'etc' ? { role: value } : { role: value, roleEtc: '' });

  return (
    <SurveyStepLayout title={t('role.title')} subtitle={t('role.subtitle')}>
      <SurveyOptions<Role>
        label={t('role.title')}
        name="role"
        options={ROLE_OPTIONS}
        values={roles}
        selected={role}
        onSelect={select}
      >
        <SurveyOptionWithInput
          name="role"
          value="etc"
          label={t('role.etc')}
          placeholder={t('role.etcPlaceholder')}
          selected={role === 'etc'}
          text={roleEtc}
          onSelect={() => select('etc')}
          onTextChange={(text) => update({ roleEtc: text })}
        />
      </SurveyOptions>
    </SurveyStepLayout>
  );
}
