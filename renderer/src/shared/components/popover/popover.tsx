import { Popover as RadixPopover } from 'radix-ui';
import { type ReactNode, type RefObject, useRef } from 'react';
import { leaveDismissalToLayers } from '../../layers/leave-dismissal-to-layers.ts';
import { useDismissableLayer } from '../../layers/use-dismissable-layer.ts';
import { useReturnedFocus } from '../../layers/use-returned-focus.ts';
import styles from './popover.module.css';

interface PopoverProps {
  open: boolean;
  /** Asked for by Escape or a press outside. */
  onClose: () => void;
  triggerRef: RefObject<HTMLElement | null>;
  side?: 'bottom' | 'right';
  /** Which of its edges stands where the trigger's does. */
  align?: 'start' | 'end';
  /** The gap to the element that opened it. */
  offset?: number;
  /** Its name for screen readers. */
  label: string;
  children: ReactNode;
}

/** A panel beside the element that opened it, which stays until it is closed. */
export function Popover(props: PopoverProps) {
  return (
    <RadixPopover.Root open={props.open}>
      <RadixPopover.Anchor virtualRef={props.triggerRef as RefObject<HTMLElement>} />
      <RadixPopover.Portal>
        <PopoverPanel {...props} />
      </RadixPopover.Portal>
    </RadixPopover.Root>
  );
}

function PopoverPanel({
  open,
  onClose,
  triggerRef,
  side = 'bottom',
  align = 'start',
  offset = 4,
  label,
  children,
}: PopoverProps) {
  const ref = useRef<HTMLDivElement>(null);
  const { onCloseAutoFocus } = useReturnedFocus();
  useDismissableLayer({
    open,
    layerRef: ref,
    additionalInsideRefs: [triggerRef],
    onDismiss: onClose,
  });
  return (
    <RadixPopover.Content
      ref={ref}
      side={side}
      align={align}
      sideOffset={offset}
      collisionPadding={8}
      aria-label={label}
      className={styles.panel}
      onCloseAutoFocus={onCloseAutoFocus}
      {...leaveDismissalToLayers}
    >
      {children}
    </RadixPopover.Content>
  );
}
