/*
 * Works out whether group mode currently prevents a question, and covers the question field with
 * the reason and a button that helps. The reason is derived from the mode, the active id and the
 * active group, so the cover goes away by itself once they change.
 */
import { atom, useAtomValue } from 'jotai';
import { useTranslation } from 'react-i18next';
import {
  activeScopeGroupAtom,
  activeScopeGroupIdAtom,
  scopeGroupModeEnabledAtom,
} from '#renderer/features/project/scope-groups.ts';
import { Button } from '#renderer/shared/components/controls/button.tsx';
import styles from './scope-group-prompt-overlay.module.css';
import { useGroupDialog } from './use-group-dialog.tsx';

/** Why no question can be asked in group mode; null when one can. */
export const groupPromptReasonAtom = atom((get) => {
  if (!get(scopeGroupModeEnabledAtom)) return null;
  if (get(activeScopeGroupIdAtom) === null) return 'missingActiveGroup';
  // A count of 0 gives 'emptyActiveGroup'. If the id has no group, the comparison is with
  // undefined and there is no reason.
  return get(activeScopeGroupAtom)?.selectedDocumentCount === 0 ? 'emptyActiveGroup' : null;
});

/** Covers a question field, whose frame it fills, until there is a group to ask about. */
export function ScopeGroupPromptOverlay() {
  const { t } = useTranslation();
  const reason = useAtomValue(groupPromptReasonAtom);
  const group = useAtomValue(activeScopeGroupAtom);
  // The dialog is rendered outside the cover. It stays open, with what was typed, when the reason
  // disappears meanwhile.
  const { openGroupDialog, dialog } = useGroupDialog();
  return (
    <>
      {reason && (
        <div data-ui="scope-group-prompt-overlay.root" className={styles.cover}>
          <p>
            <strong>{t(`scopeGroup.promptOverlay.${reason}.title`)}</strong>
            <small>{t(`scopeGroup.promptOverlay.${reason}.description`)}</small>
          </p>
          <Button size="small" onClick={() => openGroupDialog(group ?? 'new')}>
            {t(`scopeGroup.promptOverlay.${group ? 'editScopeButton' : 'createGroupButton'}`)}
          </Button>
        </div>
      )}
      {dialog}
    </>
  );
}
