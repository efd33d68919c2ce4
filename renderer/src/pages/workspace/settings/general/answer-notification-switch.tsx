import { useId } from 'react';
import { useTranslation } from 'react-i18next';
import { Switch } from '#renderer/shared/components/controls/switch.tsx';
import { useConfig } from '#renderer/shared/config/use-config.ts';
import { Hint } from '../hint.tsx';
import { SettingsEntry } from '../settings-section.tsx';

export function AnswerNotificationSwitch() {
  const { t } = useTranslation('settings');
  const id = useId();
  const [isOn, setIsOn] = useConfig('notification.answerComplete');
  const change = (next: boolean) => {
    setIsOn(next);
    // Shows at once whether the system lets notifications through.
    if (next) {
      const title = t('answerNotification.enabledTitle');
      void window.torvan.app.showNotification(title, t('answerNotification.enabledBody'));
    }
  };
  return (
    <SettingsEntry
      label={t('notifications.answer.title')}
      hint={<Hint text={t('notifications.systemHint')} />}
      note={t('notifications.answer.help')}
      controlId={id}
      data-ui="settings.answer-notification"
    >
      <Switch id={id} checked={isOn} onChange={change} />
    </SettingsEntry>
  );
}
