/*
 * Provides the auto sync line with its switch, in two layers. `AutoSyncEntry` deals in on and off
 * and leaves room for further controls; `AutoSyncToggle` puts seconds on top of it for places
 * where no interval can be chosen.
 */
import { type ReactNode, useId } from 'react';
import { useTranslation } from 'react-i18next';
import { Switch } from '#renderer/shared/components/controls/switch.tsx';
import { SettingsEntry } from '../settings-section.tsx';
import { DEFAULT_INTERVAL_SEC } from './use-sync-settings.ts';

interface AutoSyncToggleProps {
  /** Seconds; 0 is off. */
  value: number;
  onChange: (seconds: number) => void;
}

/**
 * Remembers no earlier interval: 120 switched off and on again becomes `DEFAULT_INTERVAL_SEC`.
 */
export function AutoSyncToggle({ value, onChange }: AutoSyncToggleProps) {
  return (
    <AutoSyncEntry
      isOn={value > 0}
      onChange={(isOn) => onChange(isOn ? DEFAULT_INTERVAL_SEC : 0)}
      data-ui="general-settings.app-auto-sync-toggle"
    />
  );
}

interface AutoSyncEntryProps {
  isOn: boolean;
  onChange: (isOn: boolean) => void;
  'data-ui'?: string;
  /** Stands before the switch. */
  children?: ReactNode;
}

export function AutoSyncEntry({ isOn, onChange, 'data-ui': dataUi, children }: AutoSyncEntryProps) {
  const { t } = useTranslation('settings');
  // Ties the label to the switch, and stays distinct when several entries are on the page.
  const id = useId();
  return (
    <SettingsEntry
      label={t('autoSync')}
      note={t(isOn ? 'pollingIntervalDescription' : 'autoSyncOffHint')}
      controlId={id}
      data-ui={dataUi}
    >
      {children}
      <Switch id={id} checked={isOn} onChange={onChange} data-ui={dataUi && `${dataUi}-input`} />
    </SettingsEntry>
  );
}
