import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { Button } from '#renderer/shared/components/controls/button.tsx';
import { isDone } from '#renderer/shared/errors/ipc-failure.ts';
import type { IpcResult } from '#shared/ipc/contract.ts';
import type { GitStatus } from '#shared/ipc/namespaces/code.ts';
import styles from './changes.module.css';

interface CommitFormProps {
  projectPath: string;
  status: GitStatus;
  /** Called after a commit or push, to read the status again. */
  onDone(): Promise<void>;
}

/** Commits all changes, and pushes commits. */
export function CommitForm({ projectPath, status, onDone }: CommitFormProps) {
  const { t } = useTranslation('code', { keyPrefix: 'git' });
  const [message, setMessage] = useState('');
  const [work, setWork] = useState<'commit' | 'push'>();
  const { files, hasRemote, ahead } = status;

  const run = async (name: 'commit' | 'push', call: () => Promise<IpcResult<void>>) => {
    setWork(name);
    const isSuccess = isDone(await call());
    await onDone();
    setWork(undefined);
    return isSuccess;
  };
  const commit = async () => {
    if (await run('commit', () => window.torvan.code.gitCommit(projectPath, message))) setMessage('');
  };
  return (
    <div className={styles.commit}>
      <textarea
        aria-label={t('messagePlaceholder')}
        placeholder={t('messagePlaceholder')}
        className={styles.message}
        value={message}
        onChange={(event) => setMessage(event.target.value)}
      />
      <div>
        <Button
          size="small"
          disabled={files.length === 0 || message.trim() === '' || work !== undefined}
          loading={work === 'commit'}
          onClick={() => void commit()}
        >
          {t('commit', { count: files.length })}
        </Button>
        {hasRemote ? (
          <Button
            size="small"
            disabled={work !== undefined}
            loading={work === 'push'}
            onClick={() => void run('push', () => window.torvan.code.gitPush(projectPath))}
          >
            {ahead > 0 ? t('pushCount', { count: ahead }) : t('push')}
          </Button>
        ) : (
          <p>{t('noRemote')}</p>
        )}
      </div>
    </div>
  );
}
