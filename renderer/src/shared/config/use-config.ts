import { type Atom, atom, useAtomValue } from 'jotai';
import { useCallback, useEffect } from 'react';
import { configValuesAtom, readConfig, writeConfig } from './page-config.ts';

/** Stands for the absence of a key; nothing is ever stored under it. */
const DISABLED_KEY = '__disabled_config_key__';

const valueAtoms = new Map<string, Atom<unknown>>();

/**
 * A setting and its setter, following the changes of every window. Without a key the value stays the
 * fallback and setting it does nothing.
 */
export function useConfig<T>(key: string | null | undefined, fallback: T): [T, (value: T) => void] {
  const value = useAtomValue(valueAtomOf(key || DISABLED_KEY)) as T | null | undefined;

  useEffect(() => {
    if (key) void readConfig(key);
  }, [key]);

  const setValue = useCallback(
    (next: T) => {
      if (key) writeConfig(key, next);
    },
    [key],
  );

  return [value ?? fallback, setValue];
}

/** One derived value a key, so that a screen hears of its own key only. */
function valueAtomOf(key: string): Atom<unknown> {
  const known = valueAtoms.get(key);
  if (known) return known;
  const valueAtom = atom((get) => get(configValuesAtom)[key]);
  valueAtoms.set(key, valueAtom);
  return valueAtom;
}
