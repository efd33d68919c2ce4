/*
 * Lists the groups of the project, or an invitation to add the first one, and hosts the dialog and
 * the confirmation that all cards share. A press on a card goes through `requestActivate`, which
 * may ask first, while deletion goes straight to the actions. The active card is scrolled to the
 * top whenever the active id or the number of groups changes.
 */
import { useAtomValue } from 'jotai';
import { Layers, Plus } from 'lucide-react';
import { useLayoutEffect, useRef } from 'react';
import { useTranslation } from 'react-i18next';
import { activeScopeGroupIdAtom, scopeGroupListAtom } from '#renderer/features/project/scope-groups.ts';
import { Button } from '#renderer/shared/components/controls/button.tsx';
import { prefersStillness } from '#renderer/shared/theme/prefers-stillness.ts';
import { scopeGroupActions } from './scope-group-actions.ts';
import { ScopeGroupCard } from './scope-group-card.tsx';
import styles from './scope-group-section.module.css';
import { useGroupDialog } from './use-group-dialog.tsx';
import { useScopeGroupActivation } from './use-scope-group-activation.tsx';

/** The groups of the open project. The active one shows what is in it. */
export function ScopeGroupSection() {
  const { t } = useTranslation();
  const groups = useAtomValue(scopeGroupListAtom);
  const activeId = useAtomValue(activeScopeGroupIdAtom);
  const { requestActivate, confirmation } = useScopeGroupActivation();
  const { openGroupDialog, dialog } = useGroupDialog();
  // One ref serves the whole list: it is attached to whichever card is active.
  const activeCardRef = useScrolledToTop(activeId, groups.length);

  // Used in both branches below, of which only one is rendered.
  const addButton = (
    <Button wide onClick={() => openGroupDialog('new')}>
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
                onEdit={() => openGroupDialog(group)}
                onDelete={() => void scopeGroupActions.delete(group.id)}
              />
            ))}
          </ul>
        </>
      )}
      {dialog}
      {confirmation}
    </section>
  );
}

/** For the active card: it goes there smoothly only from another one. */
function useScrolledToTop(activeId: number | null, groupCount: number) {
  const ref = useRef<HTMLLIElement>(null);
  // A ref and not state, since remembering the last id must not cause another render.
  const previousId = useRef<number | null>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: a group that comes or goes moves the others.
  useLayoutEffect(() => {
    // From 2 to 5 is smooth. From null to 2 is instant, and so is a changed number of groups while
    // 5 stays active.
    const isFromAnother = previousId.current !== null && previousId.current !== activeId;
    // Recorded before the early return. After 5 is given up the previous id is null, so opening 3
    // next is instant.
    previousId.current = activeId;
    if (activeId === null) return;
    // The ref is read when the frame comes, so the scroll goes to the card that is active by then.
    // `prefersStillness` rules out the smooth movement.
    const frame = requestAnimationFrame(() =>
      ref.current?.scrollIntoView({
        block: 'start',
        behavior: isFromAnother && !prefersStillness() ? 'smooth' : 'instant',
      }),
    );
    // Drops a scroll that hasn't happened yet when the active group changes again or the section
    // goes away.
    return () => cancelAnimationFrame(frame);
  }, [activeId, groupCount]);
  return ref;
}
