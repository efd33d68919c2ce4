import { useAtomValue, useSetAtom } from 'jotai';
import { useTranslation } from 'react-i18next';
import { CHANNEL_OPTIONS, type Channel } from '../options.ts';
import { surveyStore } from '../store.ts';
import { SurveyOptions } from './survey-options.tsx';
import { SurveyStepLayout } from './survey-step-layout.tsx';

interface ChannelStepProps {
  isSubmitting: boolean;
  onSubmit: () => void;
}

export function ChannelStep({ isSubmitting, onSubmit }: ChannelStepProps) {
  const { t } = useTranslation('onboarding');
  const { channel, channelOther } = useAtomValue(surveyStore.onboardingDataAtom);
  const update = useSetAtom(surveyStore.updateDataAction);

  return (
    <SurveyStepLayout
      title={t('channel.title')}
      subtitle={t('channel.subtitle')}
      isSubmitting={isSubmitting}
      onNext={onSubmit}
    >
      <SurveyOptions<Channel>
        label={t('channel.title')}
        name="channel"
        options={CHANNEL_OPTIONS}
        selected={channel}
        onSelect={(value) => update({ channel: value })}
        ownWords={{
          value: 'other',
          label: t('channel.other'),
          placeholder: t('channel.otherPlaceholder'),
          text: channelOther,
          onTextChange: (text) => update({ channelOther: text }),
        }}
      />
    </SurveyStepLayout>
  );
}
