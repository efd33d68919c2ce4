import { atom, getDefaultStore, useAtomValue } from 'jotai';
import { useState } from 'react';
import { ConfirmDialog, type ConfirmDialogProps } from './confirm-dialog.tsx';

type BoundProps = Omit<ConfirmDialogProps, 'open' | 'onOpenChange'>;

/** A confirmation dialog and what opens and closes it. */
export function useConfirmDialog() {
  const [dialog] = useState(createConfirmDialog);
  return dialog;
}

/** Runs once a hook, and the flag lives outside: so the component stays the same one and keeps its state. */
function createConfirmDialog() {
  const openAtom = atom(false);
  const setOpen = (open: boolean) => getDefaultStore().set(openAtom, open);
  return {
    openConfirmDialog: () => setOpen(true),
    closeConfirmDialog: () => setOpen(false),
    // biome-ignore lint/correctness/noComponentHookFactories: made once, see above.
    ConfirmDialog: (props: BoundProps) => (
      <ConfirmDialog {...props} open={useAtomValue(openAtom)} onOpenChange={setOpen} />
    ),
  };
}
