import { GitBranch, GitBranchPlus, RefreshCw } from 'lucide-react';
import { type ReactNode, useEffect, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { Button } from '#renderer/shared/components/controls/button.tsx';
import { IconButton } from '#renderer/shared/components/controls/icon-button.tsx';
import { Failure } from '#renderer/shared/components/feedback/failure.tsx';
import { isDone } from '#renderer/shared/errors/ipc-failure.ts';
import type { GitStatus } from '#shared/ipc/namespaces/code.ts';
import { PatchView } from '../patch/patch-view.tsx';
import styles from './changes.module.css';
import { CommitForm } from './commit-form.tsx';
import { FileRow } from './file-row.tsx';
import { NewBranchForm } from './new-branch-form.tsx';
import { useGitStatus } from './use-git-status.ts';

interface GitPanelProps {
  projectPath: string;
  /** The status is read again when this changes. */
  refreshKey: string;
  /** Shown if the folder has no repository. */
  children: ReactNode;
}

/** Shows the branch and the changes since its last commit, with a form to commit them. */
export function GitPanel({ projectPath, refreshKey, children }: GitPanelProps) {
  const { t } = useTranslation('code');
  const { status, error, refresh } = useGitStatus(projectPath, refreshKey);
  const [isNaming, setIsNaming] = useState(false);
  if (!status) return error && <Failure title={error} description="" onRetry={() => void refresh()} />;

  const init = async () => {
    if (isDone(await window.torvan.code.gitInit(projectPath))) await refresh();
  };
  if (!status.isRepo) {
    return (
      <div className={styles.panel}>
        <div className={styles.scroll}>
          <p className={styles.note}>{t(status.isGitMissing ? 'problem.gitMissing' : 'git.notRepo')}</p>
          {!status.isGitMissing && (
            <p className={styles.init}>
              <Button size="small" onClick={() => void init()}>
                {t('git.init')}
              </Button>
            </p>
          )}
          {children}
        </div>
      </div>
    );
  }
  const { branch, behind, files } = status;
  return (
    <div className={styles.panel}>
      <div className={styles.branch}>
        <GitBranch size={14} aria-hidden="true" />
        <strong title={branch ?? undefined}>{branch ?? t('git.noBranch')}</strong>
        {behind > 0 && <span>{t('git.behind', { count: behind })}</span>}
        <IconButton
          label={t('git.newBranch')}
          icon={<GitBranchPlus size={16} />}
          aria-expanded={isNaming}
          onClick={() => setIsNaming(!isNaming)}
        />
        <IconButton
          label={t('changes.refresh')}
          icon={<RefreshCw size={16} />}
          onClick={() => void refresh()}
        />
      </div>
      {isNaming && (
        <NewBranchForm
          projectPath={projectPath}
          onCreated={() => {
            setIsNaming(false);
            void refresh();
          }}
        />
      )}
      <div className={styles.scroll}>
        {files.length === 0 ? (
          <p className={styles.note}>{t('git.clean')}</p>
        ) : (
          <GitFiles projectPath={projectPath} status={status} />
        )}
      </div>
      <CommitForm projectPath={projectPath} status={status} onDone={refresh} />
    </div>
  );
}

const letters: Record<GitStatus['files'][number]['status'], string> = {
  modified: 'M',
  added: 'A',
  untracked: 'U',
  deleted: 'D',
  renamed: 'R',
  conflicted: 'C',
};

function GitFiles({ projectPath, status }: { projectPath: string; status: GitStatus }) {
  const [openPath, setOpenPath] = useState<string>();
  return (
    <ul>
      {status.files.map(({ path, status: state }) => (
        <FileRow
          key={path}
          path={path}
          isOpen={path === openPath}
          onToggle={() => setOpenPath(path === openPath ? undefined : path)}
          state={
            <abbr title={state} data-state={state} className={styles.state}>
              {letters[state]}
            </abbr>
          }
        >
          <GitPatch projectPath={projectPath} file={path} status={status} />
        </FileRow>
      ))}
    </ul>
  );
}

/** Reads the patch again with each status, because the file may have changed again. */
function GitPatch({ projectPath, file, status }: { projectPath: string; file: string; status: GitStatus }) {
  const [patch, setPatch] = useState('');
  // biome-ignore lint/correctness/useExhaustiveDependencies: reads the patch again with each status.
  useEffect(() => {
    let isShown = true;
    void window.torvan.code.gitDiff(projectPath, file).then((answer) => {
      if (isShown && isDone(answer)) setPatch(answer.data);
    });
    return () => {
      isShown = false;
    };
  }, [projectPath, file, status]);
  return patch && <PatchView patch={patch} />;
}
