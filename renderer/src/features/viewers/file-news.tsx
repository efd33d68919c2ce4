import { useAtomValue } from 'jotai';
import { useTranslation } from 'react-i18next';
import {
  fileTreeLoadStatusAtom,
  invalidFilesAtom,
  isServiceAwayAtom,
  jobFailuresAtom,
  syncablePathsAtom,
} from '#renderer/features/project/documents.ts';
import { folderProblems } from '#renderer/features/project/folder-problem.ts';
import { folderStateAtom, projectIdAtom } from '#renderer/features/project/project.ts';
import { Failure } from '#renderer/shared/components/feedback/failure.tsx';
import { Pending } from '#renderer/shared/components/feedback/pending.tsx';
import type { FileProblem } from '#shared/ipc/namespaces/doc-sync.ts';
import type { DocumentStatus } from '#shared/service-api/documents.ts';
import { describeFailure } from '../document-sync/describe-state.ts';
import { useFileProblem } from '../document-sync/file-problem.ts';
import { forceSync } from '../document-sync/force-sync.ts';
import styles from './file-news.module.css';

const problemHelp = {
  PasswordProtected: 'passwordProtectedHelp',
  DamagedFile: 'damagedFileHelp',
} as const satisfies Record<FileProblem, string>;

interface FileNewsProps {
  filePath: string;
  /** Of its document, where the service has one. */
  status?: DocumentStatus;
}

/** Stands in place of a file whose document is not ready, or won't be, and says which. */
export function FileNews({ filePath, status }: FileNewsProps) {
  const { t } = useTranslation(['viewers', 'common', 'errors', 'file']);
  const projectId = useAtomValue(projectIdAtom);
  const folderState = useAtomValue(folderStateAtom);
  const isFolderKnown = useAtomValue(fileTreeLoadStatusAtom) === 'ready';
  const isServiceAway = useAtomValue(isServiceAwayAtom);
  const isOnItsWay = useAtomValue(syncablePathsAtom).has(filePath);
  const invalid = useAtomValue(invalidFilesAtom)?.find((file) => file.filePath === filePath);
  const failure = useAtomValue(jobFailuresAtom).get(filePath) ?? invalid;

  const problem = useFileProblem(filePath, !failure && status === 'FAILED');
  const reason = failure ?? (problem && { errorKey: problem });

  if (failure || status === 'FAILED') {
    return (
      <Failure
        title={reason ? describeFailure(reason) : t('file:uploadFailed')}
        description={t(problem ? problemHelp[problem] : 'displayFailedHelp')}
        onRetry={() => projectId !== null && forceSync(projectId, filePath)}
      />
    );
  }
  if (folderState !== 'readable' && !status) {
    return <p className={styles.news}>{t(folderProblems[folderState].title)}</p>;
  }
  if (isFolderKnown && !isOnItsWay && !status) return <p className={styles.news}>{t('fileNotInFolder')}</p>;
  if (isServiceAway) {
    return (
      <div className={styles.news}>
        <p>
          {t('common:processingStatus.pausedTitle')}
          <br />
          {t('common:processingStatus.pausedNote')}
        </p>
      </div>
    );
  }
  return (
    <div className={styles.news}>
      <Pending label={isFolderKnown ? t('common:processingStatus.title') : undefined} />
    </div>
  );
}
