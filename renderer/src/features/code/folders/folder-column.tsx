import { FolderOpen, FolderPlus, PanelLeft, Plus, X } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { IconButton } from '#renderer/shared/components/controls/icon-button.tsx';
import type { SessionSummary } from '#shared/ipc/namespaces/code.ts';
import styles from './folder-column.module.css';
import { folderDisplayName } from './recent-folders.ts';

export interface FolderActions {
  onOpenFolder(): void;
  onNewFolder(): void;
}

interface FolderColumnProps extends FolderActions {
  folders: readonly string[];
  selected: string | null;
  onSelect(folder: string): void;
  onRemove(folder: string): void;
  /** The sessions of the selected folder. */
  sessions: readonly SessionSummary[];
  /** Null while a new session is open. */
  sessionId: string | null;
  onOpenSession(sessionId: string | null): void;
  onCollapse(): void;
}

/** The recent folders, with the sessions of the one that is open. */
export function FolderColumn({
  folders,
  selected,
  onSelect,
  onRemove,
  onOpenFolder,
  onNewFolder,
  onCollapse,
  ...sessions
}: FolderColumnProps) {
  const { t } = useTranslation(['code', 'common']);
  return (
    <nav data-ui="code.folders" aria-label={t('folder.recent')} className={styles.column}>
      <header className={styles.header}>
        <h2>{t('title')}</h2>
        <IconButton
          label={t('common:columns.collapseSidebar')}
          icon={<PanelLeft size={16} />}
          onClick={onCollapse}
        />
      </header>
      <div className={styles.actions}>
        <button type="button" data-ui="code.folder.open" className={styles.row} onClick={onOpenFolder}>
          <FolderOpen size={16} aria-hidden="true" />
          {t('folder.open')}
        </button>
        <button type="button" data-ui="code.folder.new" className={styles.row} onClick={onNewFolder}>
          <FolderPlus size={16} aria-hidden="true" />
          {t('folder.new')}
        </button>
      </div>
      <h3 className={styles.caption}>{t('folder.recent')}</h3>
      {folders.length === 0 ? (
        <p className={styles.none}>{t('folder.noRecent')}</p>
      ) : (
        <ul className={styles.folders}>
          {folders.map((folder) => {
            const isSelected = folder === selected;
            return (
              <li key={folder}>
                <div className={styles.item}>
                  <button
                    type="button"
                    data-ui="code.folders.item"
                    data-active={isSelected || undefined}
                    aria-current={isSelected || undefined}
                    title={folder}
                    className={styles.folder}
                    onClick={() => onSelect(folder)}
                  >
                    <span>{folderDisplayName(folder)}</span>
                    <small>{folder}</small>
                  </button>
                  {!isSelected && (
                    <IconButton
                      label={t('folder.remove')}
                      icon={<X size={14} />}
                      className={styles.remove}
                      onClick={() => onRemove(folder)}
                    />
                  )}
                </div>
                {isSelected && <SessionList {...sessions} />}
              </li>
            );
          })}
        </ul>
      )}
    </nav>
  );
}

function SessionList({
  sessions,
  sessionId,
  onOpenSession,
}: Pick<FolderColumnProps, 'sessions' | 'sessionId' | 'onOpenSession'>) {
  const { t, i18n } = useTranslation('code');
  return (
    <ul data-ui="code.sessions" className={styles.sessions}>
      <li>
        <button
          type="button"
          data-ui="code.sessions.new"
          data-active={sessionId === null || undefined}
          className={styles.session}
          onClick={() => onOpenSession(null)}
        >
          <Plus size={14} aria-hidden="true" />
          {t('restart')}
        </button>
      </li>
      {sessions.map(({ id, title, updatedAt }) => (
        <li key={id}>
          <button
            type="button"
            data-ui="code.sessions.item"
            data-active={id === sessionId || undefined}
            aria-current={id === sessionId || undefined}
            title={`${title}\n${new Date(updatedAt).toLocaleString(i18n.language)}`}
            className={styles.session}
            onClick={() => {
              if (id !== sessionId) onOpenSession(id);
            }}
          >
            <span>{title}</span>
          </button>
        </li>
      ))}
    </ul>
  );
}
