import { useAtomValue } from 'jotai';
import { Layers, Plus } from 'lucide-react';
import { useLayoutEffect, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { activeScopeGroupIdAtom, scopeGroupListAtom } from '#renderer/features/page-values/scope-groups.ts';
import { Button } from '#renderer/shared/components/controls/button.tsx';
import type { ScopeGroupRecord } from '#shared/ipc/namespaces/scope-group.ts';
import { scopeGroupActions } from './scope-group-actions.ts';
import { ScopeGroupCard } from './scope-group-card.tsx';
import styles from './scope-group-section.module.css';
import { ScopeSelectionDialog } from './selection/scope-selection-dialog.tsx';
import { useScopeGroupActivation } from './use-scope-group-activation.tsx';

/** The groups of the open project. The active one shows what is in it. */
export function ScopeGroupSection() {
  const { t } = useTranslation();
  const groups = useAtomValue(scopeGroupListAtom);
  const activeId = useAtomValue(activeScopeGroupIdAtom);
  const { requestActivate, confirmation } = useScopeGroupActivation();
  const [edited, setEdited] = useState<ScopeGroupRecord | 'new'>();
  const activeCardRef = useScrolledToTop(activeId, groups.length);

  const addButton = (
    <Button wide onClick={() => setEdited('new')}>
      <Plus size={16} aria-hidden="true" />
      {t('scopeGroup.addButton')}
    </Button>
  );
  return (
    <section className={styles.section} aria-label={t('scopeGroup.modeToggle')}>
      {groups.length === 0 ? (
        <div className={styles.empty}>
          <Layers size={24} strokeWidth={1.5} aria-hidden="true" />
          <strong>{t('scopeGroup.emptyTitle')}</strong>
          <p>
            {t('scopeGroup.emptyDescriptionLine1')}
            <br />
            {t('scopeGroup.emptyDescriptionLine2')}
          </p>
          {addButton}
        </div>
      ) : (
        <>
          <div className={styles.add}>{addButton}</div>
          <ul className={styles.list}>
            {groups.map((group) => (
              <ScopeGroupCard
                key={group.id}
                ref={group.id === activeId ? activeCardRef : undefined}
                group={group}
                isActive={group.id === activeId}
                onActivate={() => void requestActivate(group.id)}
                onEdit={() => setEdited(group)}
                onDelete={() => void scopeGroupActions.delete(group.id)}
              />
            ))}
          </ul>
        </>
      )}
      {edited && (
        <ScopeSelectionDialog
          group={edited === 'new' ? undefined : edited}
          onSubmit={(selection) =>
            void (edited === 'new'
              ? scopeGroupActions.create(selection)
              : scopeGroupActions.update(edited.id, selection))
          }
          onClose={() => setEdited(undefined)}
        />
      )}
      {confirmation}
    </section>
  );
}

/** For the active card: it goes there smoothly only from another one. */
function useScrolledToTop(activeId: number | null, groupCount: number) {
  const ref = useRef<HTMLLIElement>(null);
  const previousId = useRef<number | null>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: a group that comes or goes moves the others.
  useLayoutEffect(() => {
    const isFromAnother = previousId.current !== null && previousId.current !== activeId;
    previousId.current = activeId;
    if (activeId === null) return;
    const frame = requestAnimationFrame(() =>
      ref.current?.scrollIntoView({ block: 'start', behavior: isFromAnother ? 'smooth' : 'instant' }),
    );
    return () => cancelAnimationFrame(frame);
  }, [activeId, groupCount]);
  return ref;
}
