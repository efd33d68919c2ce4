import { atom, useAtomValue } from 'jotai';
import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import {
  activeScopeGroupAtom,
  activeScopeGroupIdAtom,
  scopeGroupModeEnabledAtom,
} from '#renderer/features/page-values/scope-groups.ts';
import { Button } from '#renderer/shared/components/controls/button.tsx';
import { scopeGroupActions } from './scope-group-actions.ts';
import styles from './scope-group-prompt-overlay.module.css';
import { ScopeSelectionDialog } from './selection/scope-selection-dialog.tsx';

/** Why no question can be asked in group mode; null when one can. */
export const groupPromptReasonAtom = atom((get) => {
  if (!get(scopeGroupModeEnabledAtom)) return null;
  if (get(activeScopeGroupIdAtom) === null) return 'missingActiveGroup';
  return get(activeScopeGroupAtom)?.selectedDocumentCount === 0 ? 'emptyActiveGroup' : null;
});

/** Covers a question field, whose frame it fills, until there is a group to ask about. */
export function ScopeGroupPromptOverlay() {
  const { t } = useTranslation();
  const reason = useAtomValue(groupPromptReasonAtom);
  const group = useAtomValue(activeScopeGroupAtom) ?? undefined;
  const [isEditing, setIsEditing] = useState(false);
  if (!reason) return null;
  return (
    <div data-ui="scope-group-prompt-overlay.root" className={styles.cover}>
      <p>
        <strong>{t(`scopeGroup.promptOverlay.${reason}.title`)}</strong>
        <small>{t(`scopeGroup.promptOverlay.${reason}.description`)}</small>
      </p>
      <Button size="small" onClick={() => setIsEditing(true)}>
        {t(`scopeGroup.promptOverlay.${group ? 'editScopeButton' : 'createGroupButton'}`)}
      </Button>
      {isEditing && (
        <ScopeSelectionDialog
          group={group}
          onSubmit={(selection) =>
            void (group ? scopeGroupActions.update(group.id, selection) : scopeGroupActions.create(selection))
          }
          onClose={() => setIsEditing(false)}
        />
      )}
    </div>
  );
}
