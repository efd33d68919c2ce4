/*
 * Draws the search field, the state of the search and the recommended folders with their
 * checkboxes. The only state kept here is the typed text: results come in through search, ticks
 * are read through tickOf and changes go out through onToggle, so the owner of the selection can
 * show the same ticks elsewhere. Submitting hands the subject to search.find, and the outcome
 * arrives with a later render as new values of search.
 */
import { type FormEvent, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { Button } from '#renderer/shared/components/controls/button.tsx';
import { Checkbox } from '#renderer/shared/components/controls/checkbox.tsx';
import { TextField } from '#renderer/shared/components/controls/text-field.tsx';
import { Pending } from '#renderer/shared/components/feedback/pending.tsx';
import { DocumentStatusIcon } from '#renderer/shared/components/icons/document-status-icon.tsx';
import { typingArea } from '#renderer/shared/layers/typing-area.ts';
import { baseName, parentPath, pathSegments } from '#renderer/shared/paths.ts';
import type { FolderTick } from '../scope-tree.ts';
import styles from './folder-recommendation.module.css';
import type { RecommendedFolder } from './recommend-folders.ts';
import type { FolderSearch } from './use-recommended-folders.ts';

interface FolderRecommendationProps {
  search: FolderSearch;
  /** What the group is called: mostly what it is about, too. */
  groupName: string;
  /** Absent until the folders are known. */
  countByFolder: ReadonlyMap<string, number> | undefined;
  tickOf(folderPath: string): FolderTick;
  onToggle(folderPath: string): void;
}

/** Finds folders by what their documents are about, and lets people tick them at once. */
export function FolderRecommendation(props: FolderRecommendationProps) {
  const { search, groupName, countByFolder, tickOf, onToggle } = props;
  const { t } = useTranslation();
  const [text, setText] = useState('');
  // What was typed goes before the group name. Blanks count as nothing: "  " with a group called
  // "Contracts" seeks "Contracts", and with no name either the result is '' and the button is
  // disabled.
  const about = text.trim() || groupName.trim();
  const { folders, isFailed, isSearching, isIncomplete } = search;

  const find = (event: FormEvent) => {
    // A submitted form would otherwise make the browser load a page and lose the dialog.
    event.preventDefault();
    // The hook takes '' to mean that nothing was sought yet. Passing it on then would match its
    // initial subject and trigger a refetch, which runs even while the query is disabled.
    if (about === '') return;
    // Shows people what was really sought when the group name stood in. From then on the field
    // holds text of its own, so renaming the group no longer changes the subject.
    setText(about);
    search.find(about);
  };
  // The order matters: a failed search also comes without folders and would otherwise read as
  // idle. An empty array means that a search found nothing, undefined that there is no result yet.
  // The value is also the last part of the translation key, so a new state needs a text of the
  // same name.
  const state = isFailed ? 'failed' : !folders ? 'idle' : folders.length === 0 ? 'empty' : 'title';
  return (
    <section>
      <form {...typingArea} className={styles.search} onSubmit={find}>
        <TextField
          label={t('scopeGroup.selectionDialog.searchLabel')}
          placeholder={t('scopeGroup.selectionDialog.searchPlaceholder')}
          maxLength={1000}
          value={text}
          onChange={(event) => setText(event.target.value)}
        />
        <Button type="submit" disabled={about === ''}>
          {t('scopeGroup.selectionDialog.recommendation.button')}
        </Button>
      </form>
      <div className={styles.state} aria-busy={isSearching}>
        <p role="status" data-state={state}>
          {t(`scopeGroup.selectionDialog.recommendation.${state}`)}
        </p>
        {isSearching && <Pending label={t('scopeGroup.selectionDialog.recommendation.loading')} />}
      </div>
      {folders && folders.length > 0 && (
        <ul className={styles.folders} aria-label={t('scopeGroup.selectionDialog.recommendation.title')}>
          {folders.map((folder) => (
            <Folder
              key={folder.path}
              folder={folder}
              documentCount={countByFolder?.get(folder.path) ?? 0}
              tick={tickOf(folder.path)}
              onToggle={() => onToggle(folder.path)}
            />
          ))}
        </ul>
      )}
      {folders && isIncomplete && (
        <p className={styles.hint}>{t('scopeGroup.selectionDialog.recommendation.indexing')}</p>
      )}
    </section>
  );
}

interface FolderProps {
  folder: RecommendedFolder;
  /**
   * Counts the documents in the folder according to the tree, not just those that the search
   * found; 0 while the counts are absent.
   */
  documentCount: number;
  /**
   * A folder may be ticked, unticked or 'mixed'. With isCovered its box is locked, because a
   * ticked folder around it already includes it.
   */
  tick: FolderTick;
  onToggle(): void;
}

function Folder({ folder, documentCount, tick, onToggle }: FolderProps) {
  const { t, i18n } = useTranslation();
  const { path, fileNames, modifiedAt } = folder;
  // The names come best first, so the one shown is the strongest reason and the rest are only
  // counted. ['c.pdf', 'a.pdf'] gives c.pdf and 1 more; an empty list leaves fileName undefined,
  // and the row says that the folder's name was the reason.
  const [fileName, ...others] = fileNames;
  // Tells apart folders of the same name, such as 2026 in Contracts and 2026 in Photos. A folder
  // without a parent path falls back to ''.
  const around = pathSegments(parentPath(path) ?? '').map(({ name }) => name);
  // Follows the language chosen in the app, which may differ from that of the system.
  const date = new Date(modifiedAt).toLocaleDateString(i18n.language, { dateStyle: 'medium' });
  const count = others.length;
  return (
    <li>
      <Checkbox
        className={styles.folder}
        checked={tick.ticked === true}
        mixed={tick.ticked === 'mixed'}
        disabled={tick.isCovered}
        onChange={onToggle}
      >
        <DocumentStatusIcon fileName={baseName(path)} isFolder />
        <span>
          {baseName(path)} <small>{around.join(' › ')}</small>
        </span>
        <small>
          {t('scopeGroup.selectionDialog.recommendation.documentCount', { count: documentCount })}
        </small>
        <small>
          {fileName === undefined
            ? t('scopeGroup.selectionDialog.recommendation.folderBased')
            : count === 0
              ? t('scopeGroup.selectionDialog.recommendation.fileReason', { fileName })
              : t('scopeGroup.selectionDialog.recommendation.fileReasonWithMore', { fileName, count })}
        </small>
        <small>{t('scopeGroup.selectionDialog.recommendation.modifiedAt', { date })}</small>
      </Checkbox>
    </li>
  );
}
