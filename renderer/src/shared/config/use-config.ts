import { type Atom, atom, useAtomValue } from 'jotai';
import { useCallback, useEffect } from 'react';
import { type SettingKey, type SettingValue, settingValue } from '#shared/settings/user-settings.ts';
import { configValuesAtom, readConfig, writeConfig } from './page-config.ts';

const valueAtoms = new Map<SettingKey, Atom<unknown>>();
const noValueAtom = atom(null);

/**
 * A setting and its setter, following the changes of every window. Without a key the value is null and
 * setting it does nothing.
 */
export function useConfig<Key extends SettingKey>(
  key: Key,
): [SettingValue<Key>, (value: SettingValue<Key>) => void];
export function useConfig<Key extends SettingKey>(
  key: Key | null,
): [SettingValue<Key> | null, (value: SettingValue<Key>) => void];
export function useConfig<Key extends SettingKey>(key: Key | null) {
  const stored = useAtomValue(key === null ? noValueAtom : valueAtomOf(key));

  useEffect(() => {
    if (key !== null) void readConfig(key);
  }, [key]);

  const setValue = useCallback(
    (next: SettingValue<Key>) => {
      if (key !== null) writeConfig(key, next);
    },
    [key],
  );

  return [key === null ? null : settingValue(key, stored), setValue];
}

/** One derived value for each key, so that a component renders anew for its own key only. */
function valueAtomOf(key: SettingKey): Atom<unknown> {
  const known = valueAtoms.get(key);
  if (known) return known;
  const valueAtom = atom((get) => get(configValuesAtom)[key]);
  valueAtoms.set(key, valueAtom);
  return valueAtom;
}
