/*
 * Lists the known projects with checkboxes and opens the ticked one, or leads on to joining
 * several plain folders. The ticks live in selectedPathsAtom and so outlast the panel; each render
 * matches them with the listed rows, and from that follow the reasons for disabled rows, the label
 * of the main button and what it does. Once the user goes on with several folders, the
 * confirmation form takes the place of the list, working on the same selection.
 */
import { useAtom, useAtomValue } from 'jotai';
import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { toast } from 'sonner';
import { integratedProjectsAtom } from '#renderer/features/project/project.ts';
import { Button } from '#renderer/shared/components/controls/button.tsx';
import { projectActions } from '../project-actions.ts';
import { IntegratedProjectConfirm } from './integrated-project-confirm.tsx';
import styles from './project-dropdown-panel.module.css';
import { ProjectRowItem } from './project-row-item.tsx';
import { disabledReason, findBySources, selectedPathsAtom } from './project-rows.ts';
import { useListedProjects } from './use-listed-projects.ts';

interface ProjectDropdownPanelProps {
  onClose: () => void;
  onBusyChange: (isBusy: boolean) => void;
}

/** Opens one project, or several as one. */
export function ProjectDropdownPanel({ onClose, onBusyChange }: ProjectDropdownPanelProps) {
  const { t } = useTranslation(['project', 'content']);
  const { rows, homePath, isLoading } = useListedProjects();
  const integratedProjects = useAtomValue(integratedProjectsAtom);
  const [selectedPaths, setSelectedPaths] = useAtom(selectedPathsAtom);
  const [isConfirming, setIsConfirming] = useState(false);

  // Keeps the order of ticking, which the default name and the sources of the new project follow.
  // A stored path without a row, as may happen during loading, is left out.
  const selected = selectedPaths.flatMap((path) => rows.find((row) => row.path === path) ?? []);
  const canJoin = selected.length > 1 && !selected.some(({ integrated }) => integrated);
  // Runs parallel to rows, so that reasons[index] belongs to rows[index]. The first one found is
  // also written out below the list.
  const reasons = rows.map((row) => disabledReason(row, selected));
  const firstReason = reasons.find(Boolean);

  // While rows are still missing, the stored paths are counted, or the number would start too low
  // and climb as the list fills.
  const selectedCount = isLoading ? selectedPaths.length : selected.length;
  const paths = selected.map(({ path }) => path);
  // Starts from the listed paths and not from the stored ones, so a path without a row is dropped
  // at the next tick.
  const toggle = (path: string) =>
    setSelectedPaths(paths.includes(path) ? paths.filter((other) => other !== path) : [...paths, path]);
  // The selection has to be emptied by hand: it outlives the panel, and the ticks would be back
  // when the list is next opened.
  const open = (path: string) => {
    setSelectedPaths([]);
    onClose();
    void projectActions.openProject(path);
  };
  const goOn = () => {
    // A single row is opened as it is, whether plain or integrated. Two or more go on only if they
    // can be joined, and folders that already form a project skip the form.
    const [only, ...others] = selected;
    if (only && others.length === 0) {
      open(only.path);
      return;
    }
    if (!canJoin) return;
    const existing = findBySources(integratedProjects, paths);
    if (!existing) {
      setIsConfirming(true);
      return;
    }
    toast.success(t('integrated.openedExisting'));
    open(existing.projectPath);
  };

  // The hooks have all run by here. Removing a folder in the form unticks it in the list as well,
  // since both use toggle.
  if (isConfirming) {
    return (
      <IntegratedProjectConfirm
        sources={selected}
        homePath={homePath}
        onBack={() => setIsConfirming(false)}
        onRemove={toggle}
        onBusyChange={onBusyChange}
        onCreated={open}
      />
    );
  }
  return (
    <div className={styles.panel}>
      <header className={styles.header}>
        <h2>{t('integrated.title')}</h2>
        <p role="status">
          {selectedCount > 0
            ? t('integrated.selectedCount', { count: selectedCount })
            : t('integrated.modeGuide')}
        </p>
      </header>
      {rows.length === 0 && (
        <p className={styles.none}>{isLoading ? '...' : t('content:mainContent.noRecentProjects')}</p>
      )}
      <ul className={styles.list}>
        {rows.map((row, index) => (
          <ProjectRowItem
            key={row.path}
            row={row}
            homePath={homePath}
            isSelected={selected.includes(row)}
            reason={reasons[index]}
            onToggle={() => toggle(row.path)}
            onOpen={() => open(row.path)}
          />
        ))}
      </ul>
      {firstReason && <p className={styles.note}>※ {t(`integrated.${firstReason}`)}</p>}
      <footer className={styles.footer}>
        <Button
          size="small"
          variant="ghost"
          onClick={() => {
            // Unlike open, this leaves the ticks in place.
            onClose();
            void projectActions.openFolderDialog();
          }}
        >
          {t('content:mainContent.openFolder')}
        </Button>
        <Button size="small" onClick={onClose}>
          {t('integrated.cancel')}
        </Button>
        <Button size="small" variant="primary" disabled={selected.length === 0} onClick={goOn}>
          {t(canJoin ? 'integrated.create' : 'integrated.move')}
        </Button>
      </footer>
    </div>
  );
}
