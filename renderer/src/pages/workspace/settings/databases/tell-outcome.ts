import i18next from 'i18next';
import { toast } from 'sonner';
import type { DatabaseServer } from '#shared/service-api/databases.ts';
import { reasonOf } from './databases-api.ts';

/** For whoever does not look at the server's card, or would see no change in it. */
export function tellOutcome({ name, state }: DatabaseServer, textWhenReady: string): void {
  if (state === 'ready') toast.success(name, { description: textWhenReady });
  else toast.error(name, { description: i18next.t(`settings:database.statusHelp.${state}`) });
}

export function tellFailure(name: string, error: unknown): void {
  toast.error(name, { description: i18next.t(`settings:database.${reasonOf(error) ?? 'actionFailed'}`) });
}
