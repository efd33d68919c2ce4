/*
 * Gathers the switches for system notifications. Each NotificationSwitch reads and writes one
 * config key through useConfig, while the document setting reuses the select of the general tab.
 * Turning on the answer switch also sends a sample notification.
 */
import { useId } from 'react';
import { useTranslation } from 'react-i18next';
import { Switch } from '#renderer/shared/components/controls/switch.tsx';
import { useConfig } from '#renderer/shared/config/use-config.ts';
import { ProcessingNotificationSelect } from '../general/processing-notification-select.tsx';
import { Remark } from '../remark.tsx';
import { SettingsEntry, SettingsSection } from '../settings-section.tsx';

export function NotificationSettings() {
  const { t } = useTranslation('settings');
  const showSample = () => {
    const title = t('answerNotification.enabledTitle');
    void window.torvan.app.showNotification(title, t('answerNotification.enabledBody'));
  };
  return (
    <SettingsSection title={t('notifications.title')}>
      <ProcessingNotificationSelect
        label={t('notifications.documents.title')}
        note={t('notifications.documents.help')}
      />
      <NotificationSwitch
        setting="notification.answerComplete"
        label={t('notifications.answer.title')}
        note={t('notifications.answer.help')}
        // Shows at once whether the system lets notifications through.
        onTurnOn={showSample}
      />
      <NotificationSwitch
        setting="notification.approval"
        label={t('notifications.approval.title')}
        note={t('notifications.approval.help')}
      />
      <Remark>{t('notifications.systemHint')}</Remark>
    </SettingsSection>
  );
}

interface NotificationSwitchProps {
  /**
   * Limited to these two keys, both of which hold a plain yes or no; the document setting has
   * several values and therefore needs a select.
   */
  setting: 'notification.answerComplete' | 'notification.approval';
  label: string;
  note: string;
  onTurnOn?: () => void;
}

function NotificationSwitch({ setting, label, note, onTurnOn }: NotificationSwitchProps) {
  // Gives each switch on the page an id of its own, which ties the entry's label to its control.
  const id = useId();
  const [isOn, setIsOn] = useConfig(setting);
  // Stores the new value first and then calls onTurnOn, and only on the way to on. Switching off
  // shows no sample, and the approval switch passes no callback.
  const change = (next: boolean) => {
    setIsOn(next);
    if (next) onTurnOn?.();
  };
  return (
    <SettingsEntry label={label} note={note} controlId={id}>
      <Switch id={id} checked={isOn} onChange={change} />
    </SettingsEntry>
  );
}
