import { useAtomValue, useSetAtom } from 'jotai';
import { type KeyboardEvent, useRef } from 'react';
import { useTranslation } from 'react-i18next';
import { TextField } from '#renderer/shared/components/controls/text-field.tsx';
import { COMPANY_SIZE_OPTIONS } from '../options.ts';
import { surveyStore } from '../store.ts';
import { PhoneField } from './phone-field.tsx';
import styles from './profile-step.module.css';
import { SurveyOptions } from './survey-options.tsx';
import { SurveyStepLayout } from './survey-step-layout.tsx';

export function ProfileStep() {
  const { t } = useTranslation('onboarding');
  const { companyName, companySize, phone } = useAtomValue(surveyStore.onboardingDataAtom);
  const isValid = useAtomValue(surveyStore.isCurrentStepValidAtom);
  const update = useSetAtom(surveyStore.updateDataAction);
  const phoneRef = useRef<HTMLInputElement>(null);

  /** Once a size is selected, Enter focuses the next field that is missing. */
  const goToPhone = (event: KeyboardEvent) => {
    if (event.key !== 'Enter' || !companySize || isValid) return;
    event.preventDefault();
    phoneRef.current?.focus();
  };

  return (
    <SurveyStepLayout title={t('profile.title')}>
      <div className={styles.fields}>
        <TextField
          label={t('profile.companyName')}
          placeholder={t('profile.companyNamePlaceholder')}
          autoComplete="organization"
          required
          className={styles.required}
          value={companyName}
          onChange={(event) => update({ companyName: event.target.value })}
        />
        {/* biome-ignore lint/a11y/noStaticElementInteractions: it hears the keys of the options within. */}
        <div className={styles.required} onKeyDown={goToPhone}>
          <p className={styles.label}>{t('profile.companySize')}</p>
          <SurveyOptions
            inRow
            label={t('profile.companySize')}
            name="companySize"
            options={COMPANY_SIZE_OPTIONS}
            selected={companySize}
            onSelect={(value) => update({ companySize: value })}
          />
        </div>
        <PhoneField
          ref={phoneRef}
          label={t('profile.phone')}
          placeholder={t('profile.phonePlaceholder')}
          hint={t('profile.phoneDescription')}
          required
          className={styles.required}
          value={phone}
          onValueChange={(value) => update({ phone: value })}
        />
      </div>
    </SurveyStepLayout>
  );
}
