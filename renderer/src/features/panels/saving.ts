import i18next from 'i18next';
import { toast } from 'sonner';
import { pageStore } from '#renderer/shared/page-store.ts';
import { allPanelKinds, panelKindOf } from './panel-kinds.ts';
import { closePanel, panelMapAtom } from './panels.ts';

/** Closes a panel once everything in it is saved. False: it stays open until its user decides, or was not open. */
export async function closePanelSafely(panelId: string): Promise<boolean> {
  const panel = pageStore.get(panelMapAtom).get(panelId);
  if (!panel) return false;
  const keeper = panelKindOf(panel)?.keeper;
  const close = () => {
    endQuestion(panelId);
    closePanel(panelId);
    keeper?.release(panel);
  };
  if (keeper && !(await keeper.save(panel).catch(() => false))) {
    askAboutUnsaved(panelId, { retry: () => void closePanelSafely(panelId), goOn: close });
    return false;
  }
  close();
  return true;
}

/** One after the other; one that stays open does not keep the others. */
export async function closePanelsSafely(panelIds: readonly string[]): Promise<void> {
  for (const panelId of panelIds) await closePanelSafely(panelId);
}

/** Tells whether nothing was left unsaved. Each kind gets its chance, also when another one fails. */
export async function saveAllPanels(): Promise<boolean> {
  const answers = await Promise.allSettled(
    allPanelKinds().map(async ({ keeper }) => keeper?.saveAll() ?? true),
  );
  return answers.every((answer) => answer.status === 'fulfilled' && answer.value);
}

const ALL_PANELS = 'all';

/** Goes on once everything in the panels is saved, or if its user says so: what is unsaved waits on this computer. */
export async function afterSaving(goOn: () => void): Promise<void> {
  if (await saveAllPanels()) {
    endQuestion(ALL_PANELS);
    goOn();
    return;
  }
  const closeUnsaved = () => {
    for (const panel of pageStore.get(panelMapAtom).values()) panelKindOf(panel)?.keeper?.release(panel);
    goOn();
  };
  askAboutUnsaved(ALL_PANELS, { retry: () => void afterSaving(goOn), goOn: closeUnsaved });
}

/** The questions on view, by what they are about. */
const questions = new Map<string, string | number>();

function endQuestion(about: string): void {
  const id = questions.get(about);
  if (id !== undefined) toast.dismiss(id);
  questions.delete(about);
}

/** Takes the place of an earlier question about the same, which disappears a moment after it was answered. */
function askAboutUnsaved(about: string, { retry, goOn }: Record<'retry' | 'goOn', () => void>): void {
  endQuestion(about);
  const id = toast.error(i18next.t('common:canvas.closeUnsaved'), {
    duration: Number.POSITIVE_INFINITY,
    action: { label: i18next.t('common:canvas.closeRetry'), onClick: retry },
    cancel: { label: i18next.t('common:canvas.closeDiscard'), onClick: goOn },
  });
  questions.set(about, id);
}
