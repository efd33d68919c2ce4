/*
 * Shows the form that turns the chosen folders into one integrated project. The folders come from
 * the parent and are counted by useDocumentCounts; only when each has a number, and the name is
 * not blank, can the form be submitted. Creating goes through the main program's API, then the
 * list of integrated projects is loaded anew, and at last the parent is told the path to open.
 * While that runs, the busy state is kept here for the controls and passed up, so that the
 * surrounding popover stays open.
 */
import { useAtomValue } from 'jotai';
import { ChevronLeft } from 'lucide-react';
import { type FormEvent, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { toast } from 'sonner';
import { refreshIntegratedProjects } from '#renderer/features/project/integrated-projects.ts';
import { integratedProjectsAtom } from '#renderer/features/project/project.ts';
import { Button } from '#renderer/shared/components/controls/button.tsx';
import { TextField } from '#renderer/shared/components/controls/text-field.tsx';
import { DocumentTotal } from './document-total.tsx';
import styles from './project-dropdown-panel.module.css';
import { buildDefaultName, findBySources, LONGEST_NAME, type ProjectRow } from './project-rows.ts';
import { SourceList } from './source-list.tsx';
import { useDocumentCounts } from './use-document-counts.ts';

interface IntegratedProjectConfirmProps {
  sources: readonly ProjectRow[];
  homePath: string;
  onBack: () => void;
  onRemove: (path: string) => void;
  onBusyChange: (isBusy: boolean) => void;
  /** Also called with a project that is made of the same folders already. */
  onCreated: (path: string) => void;
}

/** Before several folders become one project: what is in them, and what it is called. */
export function IntegratedProjectConfirm(props: IntegratedProjectConfirmProps) {
  const { sources, homePath, onBack, onRemove, onBusyChange, onCreated } = props;
  const { t } = useTranslation('project');
  const integratedProjects = useAtomValue(integratedProjectsAtom);
  const sourcePaths = sources.map(({ path }) => path);
  // sourcePaths is a new array on each render, but the hook compares its JSON: counting starts
  // again when the folders change or on a retry, and numbers already known are kept.
  const { countOf, retry } = useDocumentCounts(sourcePaths);
  /** Until its user types, the name follows the folders. */
  const [typedName, setTypedName] = useState<string>();
  const [isBusy, setIsBusy] = useState(false);
  // An emptied field is '' and not undefined, so ?? keeps it and the default name does not jump
  // back in while its user is typing.
  const name = typedName ?? buildDefaultName(sources.map((source) => source.name));

  // Not the opposite of isCounting: with 1200 and 'failed', both are false. Nothing can be created
  // then, yet the folder that failed can be removed from the list.
  const areCounted = sourcePaths.every((path) => typeof countOf(path) === 'number');
  const isCounting = sourcePaths.some((path) => countOf(path) === 'pending');
  // The length must be checked apart, because every() is true for an empty list and one folder
  // alone makes no integrated project.
  const canCreate = areCounted && sources.length > 1 && name.trim() !== '' && !isBusy;

  const changeBusy = (busy: boolean) => {
    setIsBusy(busy);
    onBusyChange(busy);
  };
  // Opens the project if these folders already form one, and otherwise creates it. A refusal
  // leaves the form as it was, with the typed name, for another try.
  const create = async () => {
    // The panel has looked for a match before, but folders can be removed here: of A, B and C,
    // taking out C may leave just the A and B of a project that exists.
    const existing = findBySources(integratedProjects, sourcePaths);
    if (existing) {
      toast.success(t('integrated.openedExisting'));
      onCreated(existing.projectPath);
      return;
    }
    changeBusy(true);
    const result = await window.torvan.project.createIntegratedProject({ name: name.trim(), sourcePaths });
    // Two layers can fail: the call itself, or the creation, which then gives a reason. A reason
    // 'linkFailed' leads to the text integrated.createFailed.linkFailed; a failed call uses
    // 'createFailed' in its place.
    if (!result.ok || !result.data.ok) {
      const reason = result.ok && !result.data.ok ? result.data.reason : 'createFailed';
      toast.error(t(`integrated.createFailed.${reason}`));
      changeBusy(false);
      return;
    }
    // Awaited while still busy, since findBySources can find the new project only after the list
    // has been loaded again.
    await refreshIntegratedProjects();
    changeBusy(false);
    toast.success(t('integrated.created'));
    onCreated(result.data.projectPath);
  };
  const submit = (event: FormEvent) => {
    // Keeps the browser from sending the form itself, which would load the page anew.
    event.preventDefault();
    if (canCreate) void create();
  };

  return (
    <form noValidate className={styles.panel} onSubmit={submit}>
      <header className={styles.header}>
        <Button
          variant="ghost"
          size="small"
          className={styles.back}
          aria-label={t('integrated.back')}
          disabled={isBusy}
          onClick={onBack}
        >
          <ChevronLeft size={14} aria-hidden="true" />
          {t('integrated.create')}
        </Button>
        <p>{t('integrated.projectCount', { count: sources.length })}</p>
      </header>
      <SourceList
        sources={sources}
        homePath={homePath}
        countOf={countOf}
        onRemove={isCounting || isBusy ? undefined : onRemove}
      />
      <TextField
        className={styles.field}
        label={t('integrated.nameLabel')}
        placeholder={t('integrated.namePlaceholder')}
        value={name}
        maxLength={LONGEST_NAME}
        disabled={isBusy}
        error={name.trim() === '' ? t('integrated.nameRequired') : undefined}
        errorSpace
        onChange={(event) => setTypedName(event.target.value)}
      />
      <DocumentTotal sources={sources} countOf={countOf} onRetry={retry} />
      {sources.length < 2 && <p className={styles.note}>{t('integrated.minSources')}</p>}
      <footer className={styles.footer}>
        <Button size="small" disabled={isBusy} onClick={onBack}>
          {t('integrated.back')}
        </Button>
        <Button
          // Counting may take a while: then Enter is enough, unless its user has begun to type.
          key={String(areCounted)}
          autoFocus={areCounted && typedName === undefined}
          type="submit"
          size="small"
          variant="primary"
          disabled={!canCreate}
          loading={isBusy}
        >
          {t(isBusy ? 'integrated.creating' : 'integrated.create')}
        </Button>
      </footer>
    </form>
  );
}
