/*
 * Lets people name a group and choose its folders, either in the tree or from recommendations.
 * OpenDialog owns the name and the ticks; the tree, the recommended folders, the counts and the
 * submitted result all derive from one selection, reduced to folders that still exist. Both lists
 * read it through tickOf and change it through toggle, so a tick in one shows in the other. The
 * recommendations depend on the loaded tree, and the tree in turn receives their paths.
 */
import { useAtomValue } from 'jotai';
import { RefreshCw } from 'lucide-react';
import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { projectPathAtom } from '#renderer/features/project/project.ts';
import { Button } from '#renderer/shared/components/controls/button.tsx';
import { IconButton } from '#renderer/shared/components/controls/icon-button.tsx';
import { TextField } from '#renderer/shared/components/controls/text-field.tsx';
import { Dialog } from '#renderer/shared/components/dialogs/dialog.tsx';
import { AlertIcon } from '#renderer/shared/components/icons/alert-icon.tsx';
import { Spinner } from '#renderer/shared/components/icons/spinner.tsx';
import type { ScopeGroupRecord } from '#shared/ipc/namespaces/scope-group.ts';
import type { ScopeSelection } from '../scope-group-actions.ts';
import { FolderRecommendation } from './recommendation/folder-recommendation.tsx';
import { useRecommendedFolders } from './recommendation/use-recommended-folders.ts';
import styles from './scope-selection-dialog.module.css';
import { ScopeSelectionTree } from './scope-selection-tree.tsx';
import { selectedDocumentCount, ticksOf, toggleFolderSelection } from './scope-tree.ts';
import { ScopeSelectionSlowLoadingNotice } from './slow-loading-notice.tsx';
import { useScopeTree } from './use-scope-tree.ts';

interface ScopeSelectionDialogProps {
  /** To be changed; absent for a new one. */
  group?: ScopeGroupRecord;
  /**
   * Gets the folders that still exist and the number of documents in them. The dialog closes right
   * after the call without waiting for any work that it starts.
   */
  onSubmit: (selection: ScopeSelection) => void;
  onClose: () => void;
}

/** Names a group and ticks its folders. */
export function ScopeSelectionDialog(props: ScopeSelectionDialogProps) {
  // Without a project there are no folders to choose from, and nothing is drawn.
  const projectPath = useAtomValue(projectPathAtom);
  // Another folder has other folders in it: the dialog begins afresh.
  return projectPath !== null && <OpenDialog key={projectPath} projectPath={projectPath} {...props} />;
}

function OpenDialog({
  projectPath,
  group,
  onSubmit,
  onClose,
}: ScopeSelectionDialogProps & { projectPath: string }) {
  const { t } = useTranslation();
  // scopeTree may be undefined while loading or after a failure, so what follows has to work
  // without it.
  const { scopeTree, state, refresh } = useScopeTree(projectPath);
  // The group is read on the first render only; if it changes while the dialog is open, the name
  // and ticks that people have entered stay.
  const [name, setName] = useState(group?.name ?? '');
  // Holds the ticks as they were made, possibly with folders that are gone; selected is the set to
  // use everywhere else. With A and B saved and B deleted, selected is just A once the tree is
  // there. For a new group the Set is built from undefined and is empty.
  const [ticked, setTicked] = useState<ReadonlySet<string>>(new Set(group?.selectedTargets.folders));

  // Folders that have gone since are no longer part of it.
  const selected = scopeTree
    ? new Set([...ticked].filter((path) => scopeTree.countByFolder.has(path)))
    : ticked;
  // The 0 before the tree arrives is only a placeholder. It can't be submitted, as the button also
  // waits for the state to be ready.
  const documentCount = scopeTree ? selectedDocumentCount(selected, scopeTree.countByFolder) : 0;
  const isLoading = state === 'loading';
  const tickOf = ticksOf(selected);
  // Starts from selected rather than ticked, so the first change also drops folders that have
  // gone, and they don't come back if a folder of that path appears later.
  const toggle = (folderPath: string) =>
    setTicked(toggleFolderSelection({ folderPath, selectedFolderPaths: selected }));
  // Called here and not in the section that shows the results, because the tree below needs the
  // recommended paths as well.
  const search = useRecommendedFolders(scopeTree);
  // Empty before the first search, after a failed one and when nothing was found; the tree then
  // keeps its ordinary title.
  const recommendedPaths = new Set(search.folders?.map(({ path }) => path));

  // Runs only with at least one selected folder and a ready tree, which the button ensures. The
  // name is passed on as typed, and an empty one doesn't hold the button back.
  const submit = () => {
    onSubmit({ name, selectedFolderPaths: [...selected], selectedDocumentCount: documentCount });
    onClose();
  };
  // A tree at hand is shown whatever the state, so the spinner and the failure message appear only
  // without one. The search section needs a tree or one on its way: it is there during the first
  // load, but not after a load that failed. Saving is stricter and requires the ready state, so
  // during a refresh nothing can be submitted.
  return (
    <Dialog
      open
      onOpenChange={onClose}
      closeOnOutsideClick={false}
      className={styles.dialog}
      title={t(`scopeGroup.selectionDialog.${group ? 'editTitle' : 'createTitle'}`)}
      description={t(
        `scopeGroup.selectionDialog.${group ? 'editDescriptionUnlimited' : 'descriptionUnlimited'}`,
      )}
      footer={
        <>
          <p className={styles.summary}>
            {t('scopeGroup.selectionDialog.selectedCountUnlimited', {
              selectedCount: documentCount.toLocaleString(),
            })}
            <span>{t('scopeGroup.selectionDialog.selectedFolderCount', { count: selected.size })}</span>
          </p>
          <Button onClick={onClose}>{t('scopeGroup.selectionDialog.cancelButton')}</Button>
          <Button variant="primary" disabled={selected.size === 0 || state !== 'ready'} onClick={submit}>
            {t(`scopeGroup.selectionDialog.${group ? 'saveButton' : 'createButton'}`)}
          </Button>
        </>
      }
    >
      <div className={styles.body}>
        <TextField
          label={t('scopeGroup.selectionDialog.groupNameLabel')}
          placeholder={t('scopeGroup.selectionDialog.groupNamePlaceholder')}
          value={name}
          onChange={(event) => setName(event.target.value)}
        />
        {search.isOffered && (scopeTree || isLoading) && (
          <FolderRecommendation
            search={search}
            groupName={name}
            countByFolder={scopeTree?.countByFolder}
            tickOf={tickOf}
            onToggle={toggle}
          />
        )}
        <div className={styles.content}>
          {scopeTree ? (
            <>
              <p className={styles.notice}>{t('scopeGroup.selectionDialog.snapshotNotice')}</p>
              <ScopeSelectionTree
                {...scopeTree}
                title={t(
                  recommendedPaths.size > 0
                    ? 'scopeGroup.selectionDialog.recommendation.treeTitle'
                    : 'scopeGroup.selectionDialog.treeTitle',
                )}
                recommendedPaths={recommendedPaths}
                tickOf={tickOf}
                onToggleSelected={toggle}
              />
            </>
          ) : isLoading ? (
            <div className={styles.state}>
              <Spinner size={20} />
              <p>{t('scopeGroup.selectionDialog.loadingTree')}</p>
              <ScopeSelectionSlowLoadingNotice />
            </div>
          ) : (
            <div role="alert" className={styles.state}>
              <AlertIcon />
              <p>{t('scopeGroup.selectionDialog.loadFailed')}</p>
              <Button onClick={refresh}>{t('retry')}</Button>
            </div>
          )}
        </div>
        <IconButton
          label={t('scopeGroup.selectionDialog.refreshButton')}
          icon={isLoading ? <Spinner size={16} /> : <RefreshCw size={16} />}
          className={styles.refresh}
          disabled={isLoading}
          onClick={refresh}
        />
      </div>
    </Dialog>
  );
}
