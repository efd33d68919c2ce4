/*
 * Describes the scheduled jobs panel to the panel system, with content that is imported on demand,
 * and opens it under one fixed id.
 */
import i18next from 'i18next';
import { Calendar } from 'lucide-react';
import { z } from 'zod';
import type { PanelKind } from '#renderer/features/panels/panel-kinds.ts';
import { openPanel } from '#renderer/features/panels/panels.ts';
import { loadLater } from '#renderer/shared/load-later.tsx';

declare module '#renderer/features/panels/panels.ts' {
  interface PanelStates {
    'scheduled-jobs': object;
  }
}

export const scheduledJobsPanelKind: PanelKind<'scheduled-jobs'> = {
  // A function, so the label is translated when it is asked for and not once at import.
  name: () => i18next.t('scheduledJobs:tabLabel'),
  icon: () => <Calendar size={16} aria-hidden="true" />,
  Content: loadLater(async () => (await import('./scheduled-jobs-hub.tsx')).ScheduledJobsHub),
  storedState: z.object({}),
  keeper: null,
};

export function openScheduledJobs(): void {
  openPanel({ id: 'scheduled-jobs', type: 'scheduled-jobs' });
}
