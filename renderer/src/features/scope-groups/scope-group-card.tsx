/*
 * Draws one group as a list entry with a header that activates it and a menu for editing and
 * deleting. Only the active card has content: the project's file tree, or a hint with an edit
 * button when the group counts no documents. The card keeps no state and leaves every action to
 * its parent.
 */
import { ChevronRight } from 'lucide-react';
import type { Ref } from 'react';
import { useTranslation } from 'react-i18next';
import { ProjectFileTree } from '#renderer/features/document-sync/tree/project-file-tree.tsx';
import { Button } from '#renderer/shared/components/controls/button.tsx';
import { MoreMenu } from '#renderer/shared/components/menu/more-menu.tsx';
import type { ScopeGroupRecord } from '#shared/ipc/namespaces/scope-group.ts';
import styles from './scope-group-card.module.css';

interface ScopeGroupCardProps {
  /**
   * Passed as a plain prop. The section gives it to the active card alone, to scroll to it.
   */
  ref?: Ref<HTMLLIElement>;
  group: ScopeGroupRecord;
  isActive: boolean;
  /**
   * Also called by a press on the card that is already active; what that means is up to the
   * parent.
   */
  onActivate: () => void;
  onEdit: () => void;
  onDelete: () => void;
}

export function ScopeGroupCard({ ref, group, isActive, onActivate, onEdit, onDelete }: ScopeGroupCardProps) {
  // The language formats the document count: 1234 reads 1,234 in English and 1.234 in German.
  const { t, i18n } = useTranslation();
  return (
    <li ref={ref} className={styles.card} data-active={isActive || undefined}>
      <div className={styles.header}>
        <button
          type="button"
          data-ui="scope-group-card.activate"
          className={styles.activate}
          aria-pressed={isActive}
          onClick={onActivate}
        >
          <ChevronRight size={12} aria-hidden="true" />
          <span className={styles.name}>{group.name}</span>
          <span className={styles.count}>{group.selectedDocumentCount.toLocaleString(i18n.language)}</span>
        </button>
        <CardMenu onEdit={onEdit} onDelete={onDelete} />
      </div>
      {isActive && (
        <div className={styles.content}>
          {group.selectedDocumentCount > 0 ? (
            <ProjectFileTree />
          ) : (
            <div className={styles.empty}>
              <strong>{t('scopeGroup.groupCard.emptyDocumentsTitle')}</strong>
              <p>{t('scopeGroup.groupCard.emptyDocumentsDescription')}</p>
              <Button size="small" onClick={onEdit}>
                {t('scopeGroup.groupCard.edit')}
              </Button>
            </div>
          )}
        </div>
      )}
    </li>
  );
}

/**
 * Sits beside the activating button and not inside it, so opening the menu doesn't activate the
 * group.
 */
function CardMenu({ onEdit, onDelete }: Pick<ScopeGroupCardProps, 'onEdit' | 'onDelete'>) {
  const { t } = useTranslation();
  return (
    <MoreMenu
      label={t('scopeGroup.groupCard.moreMenu')}
      items={[
        { type: 'item', key: 'edit', label: t('scopeGroup.groupCard.edit'), onSelect: onEdit },
        { type: 'item', key: 'delete', label: t('scopeGroup.groupCard.delete'), onSelect: onDelete },
      ]}
    />
  );
}
