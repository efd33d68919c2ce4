import type { Application } from '../application.ts';
import { textsIn } from '../texts.ts';

/** In a new window, by the menu. */
export async function openFolder({ shell }: Application, folder: string): Promise<void> {
  const t = textsIn('en');
  await shell.answerNextDialog({ paths: [folder] });
  await shell.clickMenuItem('application', t('menu:file'), t('menu:openFolder'), t('menu:openInNewWindow'));
}
