import { useState } from 'react';
import type { ScopeGroupRecord } from '#shared/ipc/namespaces/scope-group.ts';
import { scopeGroupActions } from './scope-group-actions.ts';
import { ScopeSelectionDialog } from './selection/scope-selection-dialog.tsx';

/** The dialog that makes a group or changes one. What it was opened from may go meanwhile. */
export function useGroupDialog() {
  const [edited, setEdited] = useState<ScopeGroupRecord | 'new'>();
  const group = edited === 'new' ? undefined : edited;
  const dialog = edited && (
    <ScopeSelectionDialog
      group={group}
      onSubmit={(selection) =>
        void (group ? scopeGroupActions.update(group.id, selection) : scopeGroupActions.create(selection))
      }
      onClose={() => setEdited(undefined)}
    />
  );
  return { openGroupDialog: setEdited, dialog };
}
