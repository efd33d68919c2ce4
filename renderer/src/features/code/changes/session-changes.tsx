import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { ChangedFile } from '#shared/ipc/namespaces/code.ts';
import { PatchView } from '../patch/patch-view.tsx';
import styles from './changes.module.css';
import { FileRow } from './file-row.tsx';

/** The files that the agent has changed in this session. Shown if the folder has no repository. */
export function SessionChanges({ files }: { files: readonly ChangedFile[] }) {
  const { t } = useTranslation('code', { keyPrefix: 'changes' });
  const [openPath, setOpenPath] = useState<string>();
  if (files.length === 0) return <p className={styles.note}>{t('empty')}</p>;
  return (
    <ul>
      {files.map(({ path, patch }) => (
        <FileRow
          key={path}
          data-ui="code.changes.file"
          path={path}
          isOpen={path === openPath}
          onToggle={() => setOpenPath(path === openPath ? undefined : path)}
        >
          <PatchView patch={patch} />
        </FileRow>
      ))}
    </ul>
  );
}
