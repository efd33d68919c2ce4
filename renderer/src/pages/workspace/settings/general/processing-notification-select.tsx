/*
 * Lets the user choose when finished documents are announced. The choice is loaded once on mount
 * into local state, and a change goes to that state and to the stored setting together. The
 * general tab uses it bare, while the notifications tab gives it its own label and note.
 */
import { useEffect, useState } from 'react';
import { useTranslation } from 'react-i18next';
import {
  loadProcessingNotificationSetting,
  type ProcessingNotificationSetting,
  processingNotificationSettings,
  setProcessingNotificationSetting,
} from '#renderer/features/document-sync/documents/notification-setting.ts';
import { CompactSelect } from '#renderer/shared/components/controls/compact-select.tsx';
import { SettingsEntry } from '../settings-section.tsx';

interface ProcessingNotificationSelectProps {
  label?: string;
  note?: string;
}

export function ProcessingNotificationSelect({ label, note }: ProcessingNotificationSelectProps) {
  const { t } = useTranslation('settings');
  const [setting, setSetting] = useState<ProcessingNotificationSetting>('always');
  // Until the stored setting arrives the select shows "always". The void keeps the promise from
  // being returned, since React takes what an effect returns for its cleanup.
  useEffect(() => void loadProcessingNotificationSetting().then(setSetting), []);

  const name = label ?? t('documentProcessingNotification');
  return (
    <SettingsEntry label={name} note={note}>
      <CompactSelect
        ariaLabel={name}
        options={processingNotificationSettings.map((value) => ({
          value,
          label: t(`documentProcessingNotificationOptions.${value}`),
        }))}
        value={setting}
        onChange={(value) => {
          setSetting(value);
          setProcessingNotificationSetting(value);
        }}
      />
    </SettingsEntry>
  );
}
