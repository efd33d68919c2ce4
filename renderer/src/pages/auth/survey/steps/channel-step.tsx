import { useAtomValue, useSetAtom } from 'jotai';
import { useTranslation } from 'react-i18next';
import { CHANNEL_OPTIONS, type Channel, channels } from '../options.ts';
import { surveyStore } from '../store.ts';
import { SurveyOptionWithInput } from './survey-option-with-input.tsx';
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
  const select = (value: Channel) =>
    update(value === 'other' ? { channel: value } : { channel: value, channelOther: '' });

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
        values={channels}
        selected={channel}
        onSelect={select}
      >
        <SurveyOptionWithInput
          name="channel"
          value="other"
          label={t('channel.other')}
          placeholder={t('channel.otherPlaceholder')}
          selected={channel === 'other'}
          text={channelOther}
          onSelect={() => select('other')}
          onTextChange={(text) => update({ channelOther: text })}
        />
      </SurveyOptions>
    </SurveyStepLayout>
  );
}
