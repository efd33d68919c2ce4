import { z } from 'zod';

type Upgrade = (older: Record<string, unknown>) => Record<string, unknown>;

interface StoredRecordOptions<Value extends object> {
  schema: z.ZodType<Value>;
  /**
   * The first makes a record of version 0, which did not say its version, into one of version 1, and so on. Whoever
   * changes the schema in a way that it refuses what is stored adds one, and an example of the older form to the test.
   */
  upgrades: readonly Upgrade[];
}

/** A record that is stored as text and outlives updates of the application. */
export interface StoredRecord<Value extends object> {
  toText(value: Value): string;
  /** Absent when there is nothing of use. */
  fromText(text: string | null): Value | undefined;
}

const versionedSchema = z.looseObject({ version: z.number().int().nonnegative().default(0) });

export function storedRecord<Value extends object>({
  schema,
  upgrades,
}: StoredRecordOptions<Value>): StoredRecord<Value> {
  return {
    toText: (value) => JSON.stringify({ version: upgrades.length, ...value }),
    fromText(text) {
      try {
        const { version, ...stored } = versionedSchema.parse(JSON.parse(text ?? ''));
        // What a newer version has written is read as far as it is understood.
        return schema.parse(upgrades.slice(version).reduce((older, upgrade) => upgrade(older), stored));
      } catch {
        return undefined;
      }
    },
  };
}
