import { z } from 'zod';

interface Setting<Value> {
  schema: z.ZodType<Value>;
  /** Holds while nothing is stored, and in place of a stored value of another form. */
  fallback: Value;
}

function setting<Value>(schema: z.ZodType<Value>, fallback: Value): Setting<Value> {
  return { schema, fallback };
}

const patterns = z.array(z.string()).readonly();

/** All that is stored for the user, by key; `<id>` stands for a project's number. */
const userSettings = {
  /** Until one is stored, the system's counts. */
  language: setting(z.string().nullable(), null),
  /** The version that the user has put off, and on which day. */
  lastUpdateCheckInfo: setting(z.object({ date: z.string(), skippedVersion: z.string() }).nullable(), null),
  /** 0 turns scanning by the clock off. */
  'sync.pollingIntervalSec': setting(z.number(), 10),
  'sync.includePatterns': setting(patterns, []),
  'sync.excludePatterns': setting(patterns, []),
  /** Null follows the interval of all projects. */
  'project.<id>.pollingIntervalSec': setting(z.number().nullable(), null),
  'project.<id>.includePatterns': setting(patterns, []),
  'project.<id>.excludePatterns': setting(patterns, []),
  'notification.documentProcessingComplete': setting(z.enum(['always', 'off', 'unfocused']), 'always'),
  /** When each kind of failure was last reported. */
  'document-sync.failure-report.sent-at': setting(z.record(z.string(), z.unknown()), {}),
};

type Declared = typeof userSettings;
type KeyOf<Name> = Name extends `project.<id>.${infer Rest}` ? `project.${number}.${Rest}` : Name;
type NameOf<Key> = Key extends `project.${number}.${infer Rest}` ? `project.<id>.${Rest}` : Key;

export type SettingKey = KeyOf<keyof Declared>;
export type SettingValue<Key extends SettingKey> = Declared[NameOf<Key> & keyof Declared]['fallback'];

/** What a stored value means; null and undefined stand for none. */
export function settingValue<Key extends SettingKey>(key: Key, stored: unknown): SettingValue<Key> {
  const name = key.replace(/^project\.\d+\./, 'project.<id>.') as keyof Declared;
  const { schema, fallback } = userSettings[name];
  return (schema.safeParse(stored).success ? stored : fallback) as SettingValue<Key>;
}

export const SMALLEST_POLLING_INTERVAL_SEC = 3;
