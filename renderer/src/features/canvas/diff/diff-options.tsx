/*
 * Offers the choices of scope and layout for a comparison, and provides a hook that keeps such
 * preferences in local storage. The component holds no state: it shows the given preferences and
 * reports a change of one field through `onChange`. That fits the update function of
 * `useKeptPreferences`, which merges the change, updates the state and stores the whole object.
 */
import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { ZodType } from 'zod';
import { Segments } from '#renderer/shared/components/controls/segments.tsx';
import { keepLocally, readLocally } from '#renderer/shared/storage/keep-locally.ts';
import type { DiffScope } from './diff-view.ts';

export type DiffLayout = 'unified' | 'split';

export interface DiffPreferences {
  scope: DiffScope;
  layout: DiffLayout;
}

interface Props {
  preferences: DiffPreferences;
  /** In the order in which they are offered. */
  scopes: readonly [DiffScope, DiffScope];
  onChange(change: Partial<DiffPreferences>): void;
}

/** Lets the user choose how much of a comparison is shown, and how. */
export function DiffOptions({ preferences, scopes, onChange }: Props) {
  const { t } = useTranslation();
  const scopeNames = { full: t('canvas.versionDiffScopeFull'), nearby: t('canvas.versionDiffScopeNearby') };
  return (
    <>
      <Segments
        label={t('canvas.versionDiffScope')}
        options={scopes.map((value) => ({ value, label: scopeNames[value] }))}
        value={preferences.scope}
        onChange={(scope) => onChange({ scope })}
      />
      <Segments
        label={t('canvas.versionDiffLayout')}
        options={[
          { value: 'unified', label: t('canvas.versionDiffLayoutUnified') },
          { value: 'split', label: t('canvas.versionDiffLayoutSplit') },
        ]}
        value={preferences.layout}
        onChange={(layout) => onChange({ layout })}
      />
    </>
  );
}

/** Preferences for all canvases that are kept after a restart. The schema has a default for each field. */
export function useKeptPreferences<Value extends object>(key: string, schema: ZodType<Value>) {
  // The stored value is read for the first render only; later renders use the state.
  const [preferences, setPreferences] = useState(() => readPreferences(key, schema));
  const update = (change: Partial<Value>) => {
    const changed = { ...preferences, ...change };
    setPreferences(changed);
    keepLocally(key, JSON.stringify(changed));
  };
  return [preferences, update] as const;
}

function readPreferences<Value>(key: string, schema: ZodType<Value>): Value {
  try {
    // If nothing is stored, an empty object is parsed, so that the schema fills in its defaults.
    return schema.parse(JSON.parse(readLocally(key) ?? '{}'));
  } catch {
    // Invalid JSON, or a stored value that no longer fits the schema, gives the defaults. This
    // call isn't guarded, so a field without a default would make it throw.
    return schema.parse({});
  }
}
