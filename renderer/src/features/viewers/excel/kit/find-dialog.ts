/*
 * Pins the kit's find dialog to a viewer by reopening it with a computed place. The dialog service
 * reports which dialogs are open; that report, size changes, scrolling and visibility changes all
 * lead to one scheduled check, which leaves the dialog, moves it or closes it. Reopening can make
 * the service report again, so the comparison in isPlaced is what ends the cycle.
 */
import type { IDialogPartMethodOptions, IDialogService } from '@univerjs/preset-sheets-core';

export const FIND_DIALOG_CLASS = 'torvan-excel-find-dialog';
const FIND_DIALOG_ID = 'DESKTOP_FIND_REPLACE_DIALOG';
const MARGIN = 12;
const WIDTH = 350;

export interface PinnedFindDialog extends Disposable {
  /** Sets the text to search for. Does nothing while the dialog is closed. */
  focusField(): void;
}

/** Keeps the kit's find dialog in the upper right corner of its viewer, whatever moves or narrows that. */
export function pinFindDialogToViewer(viewer: HTMLElement, dialogs: IDialogService): PinnedFindDialog {
  // Tells this viewer's dialog apart from others.
  const ownClass = `of-${crypto.randomUUID()}`;
  const following = new AbortController();
  let dialog: IDialogPartMethodOptions | undefined;
  let isScheduled = false;

  const schedule = () => {
    if (isScheduled || !dialog) return;
    isScheduled = true;
    // Several triggers in one turn lead to a single placement, and the service is not called from
    // within its own notification.
    queueMicrotask(() => {
      isScheduled = false;
      if (dialog && !following.signal.aborted) place(dialog);
    });
  };
  const place = (open: IDialogPartMethodOptions) => {
    const placement = viewer.checkVisibility() && placementIn(viewer.getBoundingClientRect(), ownClass);
    if (!placement) {
      open.onClose?.();
      dialogs.close(FIND_DIALOG_ID);
    } else if (!isPlaced(open, placement)) {
      dialogs.open({ ...open, ...placement });
    }
  };

  const subscription = dialogs.getDialogs$().subscribe((all) => {
    dialog = all.find(({ id, open }) => id === FIND_DIALOG_ID && open);
    schedule();
  });
  const sizes = new ResizeObserver(schedule);
  // A change in an ancestor's size can move the viewer without resizing it, so the ancestors are
  // watched as well.
  for (let element: Element | null = viewer; element; element = element.parentElement) sizes.observe(element);
  // Another tab has come to the front.
  const visibility = new IntersectionObserver(schedule);
  visibility.observe(viewer);
  window.addEventListener('resize', schedule, { signal: following.signal });
  // Scroll events of inner elements don't bubble, so only capturing lets the window hear them.
  window.addEventListener('scroll', schedule, { capture: true, passive: true, signal: following.signal });

  return {
    focusField() {
      const field = document.querySelector<HTMLInputElement>(`.${ownClass} input`);
      field?.focus();
      field?.select();
    },
    [Symbol.dispose]() {
      following.abort();
      sizes.disconnect();
      visibility.disconnect();
      subscription.unsubscribe();
    },
  };
}

type Placement = Pick<IDialogPartMethodOptions, 'className' | 'draggable' | 'width'> & {
  style: Record<string, string | number>;
};

/** Undefined while the viewer is hidden. */
function placementIn(
  { width, height, top, right }: Pick<DOMRect, 'width' | 'height' | 'top' | 'right'>,
  ownClass = '',
): Placement | undefined {
  if (width === 0 || height === 0) return undefined;
  const margin = Math.min(MARGIN, width / 2, height / 2);
  // In a viewer 200 wide and 400 high the margin is 12 and the dialog 200 - 24 = 176 wide; at a
  // width of 10 the margin shrinks to 5 and the dialog to 0.
  const dialogWidth = Math.max(0, Math.min(WIDTH, width - 2 * margin));
  return {
    className: `${FIND_DIALOG_CLASS} ${ownClass}`,
    draggable: false,
    width: dialogWidth,
    style: {
      position: 'fixed',
      left: right - dialogWidth - margin,
      top: top + margin,
      transform: 'none',
      maxWidth: dialogWidth,
      maxHeight: Math.max(0, height - 2 * margin),
      overflow: 'auto',
    },
  };
}

function isPlaced(dialog: IDialogPartMethodOptions, placement: Placement): boolean {
  const { className, draggable, width, style = {} } = dialog;
  // These four keys must be listed in the order in which placementIn writes them, or the texts
  // would differ at every check and the dialog would be reopened each time.
  return JSON.stringify({ className, draggable, width, style }) === JSON.stringify(placement);
}
