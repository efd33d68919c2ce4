import { configValuesAtom, readConfig, writeConfig } from '#renderer/shared/config/page-config.ts';
import { pageStore } from '#renderer/shared/page-store.ts';
import { type SettingValue, settingValue } from '#shared/settings/user-settings.ts';

const KEY = 'notification.documentProcessingComplete';

export type ProcessingNotificationSetting = SettingValue<typeof KEY>;

/** In the order in which they are offered. */
export const processingNotificationSettings: readonly ProcessingNotificationSetting[] = [
  'always',
  'off',
  'unfocused',
];

/** As this page has last heard of it. */
export function getProcessingNotificationSetting(): ProcessingNotificationSetting {
  return settingValue(KEY, pageStore.get(configValuesAtom)[KEY]);
}

export async function loadProcessingNotificationSetting(): Promise<ProcessingNotificationSetting> {
  await readConfig(KEY);
  return getProcessingNotificationSetting();
}

export function setProcessingNotificationSetting(value: ProcessingNotificationSetting): void {
  writeConfig(KEY, value);
}
