import { Popover as RadixPopover } from 'radix-ui';
import { type ReactNode, type RefObject, useRef } from 'react';
import { leaveDismissalToLayers } from '../../layers/leave-dismissal-to-layers.ts';
import { useDismissableLayer } from '../../layers/use-dismissable-layer.ts';
import { useReturnedFocus } from '../../layers/use-returned-focus.ts';
import styles from './popover.module.css';

type Side = 'top' | 'right' | 'bottom' | 'left';
type Alignment = 'start' | 'end';

interface PopoverProps {
  open: boolean;
  /** Asked for by Escape or a press outside. */
  onClose: () => void;
  triggerRef: RefObject<HTMLElement | null>;
  placement?: Side | `${Side}-${Alignment}`;
  /** The gap to the trigger. */
  offset?: number;
  /** Whether Escape and outside presses close it; off while work in it must not be lost. */
  dismissable?: boolean;
  /** Its name for screen readers. */
  label?: string;
  className?: string;
  children: ReactNode;
}

/** A panel that belongs to the element that opened it and stays until it is closed. */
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
  placement = 'bottom-start',
  offset = 4,
  dismissable = true,
  label,
  className = '',
  children,
}: PopoverProps) {
  const ref = useRef<HTMLDivElement>(null);
  const returnFocus = useReturnedFocus();
  useDismissableLayer({
    open,
    layerRef: ref,
    additionalInsideRefs: [triggerRef],
    closeOnEscape: dismissable,
    closeOnOutsideClick: dismissable,
    onDismiss: onClose,
  });
  const [side, align = 'center'] = placement.split('-') as [Side, Alignment?];
  return (
    <RadixPopover.Content
      ref={ref}
      side={side}
      align={align}
      sideOffset={offset}
      collisionPadding={8}
      aria-label={label}
      className={`${styles.panel} ${className}`}
      onCloseAutoFocus={returnFocus}
      {...leaveDismissalToLayers}
    >
      {children}
    </RadixPopover.Content>
  );
}
