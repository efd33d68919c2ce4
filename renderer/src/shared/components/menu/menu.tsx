import { Check } from 'lucide-react';
import { DropdownMenu } from 'radix-ui';
import { type FocusEvent, Fragment, type ReactNode, type RefObject, useLayoutEffect, useRef } from 'react';
import { leaveDismissalToLayers } from '../../layers/leave-dismissal-to-layers.ts';
import { useDismissableLayer } from '../../layers/use-dismissable-layer.ts';
import { useReturnedFocus } from '../../layers/use-returned-focus.ts';
import styles from './menu.module.css';

export type MenuItem =
  | {
      type: 'item';
      key: string;
      label: ReactNode;
      disabled?: boolean;
      hidden?: boolean;
      /** Of one of several that exclude each other: whether it holds. */
      checked?: boolean;
      onSelect: () => void;
    }
  | { type: 'divider'; key: string }
  | { type: 'heading'; key: string; label: string };

export interface MenuProps {
  open: boolean;
  onClose: () => void;
  items: readonly MenuItem[];
  /** Where it opens, in the window: a point, or the rectangle of a button. */
  anchor: { x: number; y: number; width?: number; height?: number };
  side?: 'top' | 'bottom';
  /** Which of its edges stands where the anchor's does. */
  align?: 'start' | 'end';
  /** The button that opens and closes it. */
  triggerRef?: RefObject<HTMLElement | null>;
  /** Its name for screen readers. */
  label?: string;
  className?: string;
}

export function Menu(props: MenuProps) {
  const { x, y, width = 0, height = 0 } = props.anchor;
  return (
    <DropdownMenu.Root open={props.open} modal={false}>
      {props.open && (
        <DropdownMenu.Trigger asChild>
          <span aria-hidden="true" className={styles.anchor} style={{ left: x, top: y, width, height }} />
        </DropdownMenu.Trigger>
      )}
      <DropdownMenu.Portal>
        <MenuPanel {...props} />
      </DropdownMenu.Portal>
    </DropdownMenu.Root>
  );
}

function MenuPanel({
  open,
  onClose,
  items,
  side = 'bottom',
  align = 'start',
  triggerRef,
  label,
  className = '',
}: MenuProps) {
  const ref = useRef<HTMLDivElement>(null);
  const { returnFocus, onCloseAutoFocus } = useReturnedFocus();
  useDismissableLayer({
    open,
    layerRef: ref,
    additionalInsideRefs: triggerRef && [triggerRef],
    // What spares the panels beside it closes a menu all the same.
    ignoreSelectors: [],
    onDismiss: onClose,
  });
  const isOpenedByKey = useRef(false);
  useLayoutEffect(() => {
    isOpenedByKey.current = document.activeElement?.matches(':focus-visible') ?? false;
  }, []);
  /** Whoever opened it by a key goes on with its first item. */
  const leadToFirst = ({ target, currentTarget }: FocusEvent) => {
    if (target !== currentTarget || !isOpenedByKey.current) return;
    isOpenedByKey.current = false;
    currentTarget.querySelector<HTMLElement>('[role^="menuitem"]:not([data-disabled])')?.focus();
  };
  const choose = (onSelect: () => void) => {
    // Before a dialog opens, which will return there in its turn.
    returnFocus();
    onClose();
    onSelect();
  };
  return (
    <DropdownMenu.Content
      ref={ref}
      side={side}
      align={align}
      sideOffset={4}
      collisionPadding={8}
      loop
      aria-labelledby={undefined}
      aria-label={label}
      className={`${styles.menu} ${className}`}
      onFocus={leadToFirst}
      onCloseAutoFocus={onCloseAutoFocus}
      {...leaveDismissalToLayers}
    >
      {items.map((item) => {
        if (item.type === 'divider')
          return <DropdownMenu.Separator key={item.key} className={styles.divider} />;
        if (item.type === 'heading')
          return (
            <DropdownMenu.Label key={item.key} className={styles.heading}>
              {item.label}
            </DropdownMenu.Label>
          );
        return (
          <Fragment key={item.key}>
            {!item.hidden && (
              <DropdownMenu.Item
                disabled={item.disabled}
                className={styles.item}
                onSelect={() => choose(item.onSelect)}
                {...(item.checked !== undefined && { role: 'menuitemradio', 'aria-checked': item.checked })}
              >
                {item.label}
                {item.checked && <Check size={14} aria-hidden="true" />}
              </DropdownMenu.Item>
            )}
          </Fragment>
        );
      })}
    </DropdownMenu.Content>
  );
}
