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
import { isOutsideScopeAtom } from '#renderer/features/project/scope-groups.ts';
import { Button } from '#renderer/shared/components/controls/button.tsx';
import { Failure } from '#renderer/shared/components/feedback/failure.tsx';
import { Pending } from '#renderer/shared/components/feedback/pending.tsx';
import type { FileProblem, ProjectDocument } from '#shared/ipc/namespaces/doc-sync.ts';
import { describeFailure } from '../document-sync/file/describe-state.ts';
import { useFileProblem } from '../document-sync/file/file-problem.ts';
import { forceSync } from '../document-sync/file/force-sync.ts';
import { readAgain } from '../document-sync/file/read-again.ts';
import { useRevealFile } from '../document-sync/tree/use-reveal-file.ts';
import styles from './file-news.module.css';

const problemHelp: Partial<Record<string, 'passwordProtectedHelp' | 'damagedFileHelp'>> = {
  PasswordProtected: 'passwordProtectedHelp',
  DamagedFile: 'damagedFileHelp',
} as const satisfies Record<FileProblem, string>;

interface FileNewsProps {
  filePath: string;
  /** Where the service has one. */
  document?: ProjectDocument;
}

/** Shown instead of a file that isn't processed yet or that failed. */
export function FileNews({ filePath, document }: FileNewsProps) {
  const { t } = useTranslation(['viewers', 'common', 'errors', 'file']);
  const projectId = useAtomValue(projectIdAtom);
  const folderState = useAtomValue(folderStateAtom);
  const isFolderKnown = useAtomValue(fileTreeLoadStatusAtom) === 'ready';
  const isOutsideScope = useAtomValue(isOutsideScopeAtom)(filePath);
  const isServiceAway = useAtomValue(isServiceAwayAtom);
  const isOnItsWay = useAtomValue(syncablePathsAtom).has(filePath);
  const invalid = useAtomValue(invalidFilesAtom)?.find((file) => file.filePath === filePath);
  const failure = useAtomValue(jobFailuresAtom).get(filePath);
  const { label, reveal } = useRevealFile(filePath);

  const { status, remark } = document ?? {};
  const hasFailed = status === 'FAILED';
  const known = failure ?? invalid ?? (hasFailed ? remark : undefined);
  const problem = useFileProblem(filePath, !known && hasFailed);
  const reason = known ?? (problem && { errorKey: problem });

  const retry = () => {
    if (projectId === null) return;
    if (document && hasFailed && !failure) void readAgain(projectId, document.documentId, filePath);
    else forceSync(projectId, filePath);
  };

  if (reason || hasFailed) {
    const title = reason ? describeFailure(reason) : t('file:uploadFailed');
    // Processing the same content again would fail again.
    const isFinal = !failure && reason !== null;
    return isFinal ? (
      <Failure
        title={title}
        description={t(problemHelp[reason.errorKey] ?? 'noPreviewHelp')}
        action={label}
        onRetry={reveal}
      />
    ) : (
      <Failure title={title} description={t('displayFailedHelp')} onRetry={retry}>
        <Button onClick={reveal}>{label}</Button>
      </Failure>
    );
  }
  if (folderState !== 'readable' && !status) {
    return <p className={styles.news}>{t(folderProblems[folderState].title)}</p>;
  }
  if (isFolderKnown && !isOnItsWay && !status) {
    return <p className={styles.news}>{t(isOutsideScope ? 'fileOutsideGroup' : 'fileNotInFolder')}</p>;
  }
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
