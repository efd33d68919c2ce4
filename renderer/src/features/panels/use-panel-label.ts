import { useTranslation } from 'react-i18next';
import type { Panel } from './panels.ts';

const names = {
  browser: 'content:mainContent.browser.tabLabel',
  'split-guide': 'content:mainContent.splitViewGuideTab',
  'scheduled-jobs': 'scheduledJobs:tabLabel',
} as const satisfies Partial<Record<Panel['type'], string>>;

/** What is there once only bears the name of its type, also after another language was chosen. */
export function usePanelLabel(panel: Panel | null): string {
  const { t } = useTranslation(['content', 'scheduledJobs']);
  if (!panel) return '';
  return panel.type in names ? t(names[panel.type as keyof typeof names]) : (panel.label ?? '');
}
