import { useAtomValue } from 'jotai';
import { useTranslation } from 'react-i18next';
import { projectPathAtom } from '#renderer/features/project/project.ts';
import { resolveInProject } from '#renderer/shared/paths.ts';
import { fileManagerDisplayName } from './file-manager-display-name.ts';

/** Leads to a file or folder of the project in the system's own file manager. */
export function useRevealFile(filePath: string): { label: string; reveal(): void } {
  const { t, i18n } = useTranslation('file');
  const projectPath = useAtomValue(projectPathAtom);
  const manager = fileManagerDisplayName(i18n.language || 'ko');
  return {
    label: t('contextMenu.revealInFileExplorer', { manager }),
    reveal: () => void window.torvan.app.openInFinder(resolveInProject(filePath, projectPath)),
  };
}
