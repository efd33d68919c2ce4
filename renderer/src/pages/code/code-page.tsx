import { useTranslation } from 'react-i18next';
import { CodeView } from '#renderer/features/code/code-view.tsx';
import { folderDisplayName } from '#renderer/features/code/folders/recent-folders.ts';
import { keepSession, keptSession } from '#renderer/features/code/session/kept-session.ts';
import { CloseConfirmationDialog } from '#renderer/shared/frame/close-confirmation-dialog.tsx';
import { useDocumentTitle } from '#renderer/shared/use-document-title.ts';

/** The coding agent in the folder that the address names, in a window of its own. */
export function CodePage() {
  const { t } = useTranslation('code');
  const projectPath = new URLSearchParams(location.search).get('projectPath') ?? '';
  useDocumentTitle(`${t('title')} · ${folderDisplayName(projectPath)}`);
  return (
    <>
      <CodeView
        projectPath={projectPath}
        sessionId={keptSession(projectPath)}
        onSessionsChanged={(sessionId) => keepSession(projectPath, sessionId)}
      />
      <CloseConfirmationDialog />
    </>
  );
}
