import { configValuesAtom, readConfig, writeConfig } from '#renderer/shared/config/page-config.ts';
import { pageStore } from '#renderer/shared/page-store.ts';

/** In the order in which they are offered. */
export const processingNotificationSettings = ['always', 'off', 'unfocused'] as const;
export type ProcessingNotificationSetting = (typeof processingNotificationSettings)[number];

const KEY = 'notification.documentProcessingComplete';

/** As this page has last heard of it. */
export function getProcessingNotificationSetting(): ProcessingNotificationSetting {
  const value = pageStore.get(configValuesAtom)[KEY];
  return processingNotificationSettings.find((setting) => setting === value) ?? 'always';
}

export async function loadProcessingNotificationSetting(): Promise<ProcessingNotificationSetting> {
  await readConfig(KEY);
  return getProcessingNotificationSetting();
}

export function setProcessingNotificationSetting(value: ProcessingNotificationSetting): void {
  writeConfig(KEY, value);
}
