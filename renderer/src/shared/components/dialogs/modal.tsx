import { Dialog as RadixDialog } from 'radix-ui';
import { type ReactNode, useRef } from 'react';
import { leaveDismissalToLayers } from '../../layers/leave-dismissal-to-layers.ts';
import { useDismissableLayer } from '../../layers/use-dismissable-layer.ts';
import { useReturnedFocus } from '../../layers/use-returned-focus.ts';
import styles from './dialog.module.css';

export interface ModalProps {
  open: boolean;
  onOpenChange: (open: boolean) => void;
  /** Its name for screen readers, where no title of its own gives one. */
  label?: string;
  /** What it is for, for screen readers, where none of its own says so. */
  description?: string;
  /** Whether a description of the component library stands in it. */
  described?: boolean;
  /** Whether its user may leave it; off while work in it must not be interrupted. */
  dismissable?: boolean;
  /** Whether a click beside it closes it, too; off where something is typed that would be lost. */
  closeOnOutsideClick?: boolean;
  className?: string;
  children: ReactNode;
}

/** Stands before the page until it is closed; what is in it is its own affair. */
export function Modal(props: ModalProps) {
  return (
    <RadixDialog.Root open={props.open}>
      <RadixDialog.Portal>
        <RadixDialog.Overlay className={styles.scrim} />
        <ModalFrame {...props} />
      </RadixDialog.Portal>
    </RadixDialog.Root>
  );
}

function ModalFrame({
  open,
  onOpenChange,
  label,
  description,
  described = description !== undefined,
  dismissable = true,
  closeOnOutsideClick = true,
  className = '',
  children,
}: ModalProps) {
  const ref = useRef<HTMLDivElement>(null);
  const { onCloseAutoFocus } = useReturnedFocus();
  useDismissableLayer({
    open,
    layerRef: ref,
    closeOnEscape: dismissable,
    closeOnOutsideClick: dismissable && closeOnOutsideClick,
    onDismiss: () => onOpenChange(false),
  });
  return (
    <RadixDialog.Content
      ref={ref}
      className={`${styles.dialog} ${className}`}
      onCloseAutoFocus={onCloseAutoFocus}
      {...leaveDismissalToLayers}
      {...(!described && { 'aria-describedby': undefined })}
    >
      {label && <RadixDialog.Title className="visually-hidden">{label}</RadixDialog.Title>}
      {description && (
        <RadixDialog.Description className="visually-hidden">{description}</RadixDialog.Description>
      )}
      {children}
    </RadixDialog.Content>
  );
}
