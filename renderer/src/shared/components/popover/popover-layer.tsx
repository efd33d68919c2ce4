import { useAtomValue } from 'jotai';
import {
  type FocusEvent,
  type MouseEvent,
  type ReactNode,
  useEffect,
  useLayoutEffect,
  useRef,
  useState,
} from 'react';
import { createPortal } from 'react-dom';
import { ErrorCatcher } from '../../diagnostics/error-catcher.tsx';
import { type AnchorRect, computePopoverPosition } from './compute-popover-position.ts';
import styles from './popover-layer.module.css';
import { closePopover, type PopoverState, popoverAtom } from './popover-state.ts';

/** The element that a tooltip's trigger names as its description. */
export const POPOVER_ID = 'popover';

const FOCUSABLE = 'button, a, input, textarea, select';

/** The page, and above it the tooltip or card that is open. */
export function PopoverLayer({ children }: { children: ReactNode }) {
  const popover = useAtomValue(popoverAtom);
  useEffect(() => closePopover, []);
  return (
    <>
      {children}
      {popover && (
        <ErrorCatcher name="popover" onError={closePopover} fallback={() => null}>
          {createPortal(<FloatingPopover popover={popover} />, document.body)}
        </ErrorCatcher>
      )}
    </>
  );
}

function FloatingPopover({ popover }: { popover: PopoverState }) {
  const { interactive, trigger, triggerRect, placement, offset, onEnter, onLeave } = popover;
  const [{ x, y }, setPosition] = useState({ x: 0, y: 0 });
  const ref = useRef<HTMLDivElement>(null);

  useLayoutEffect(() => {
    const element = ref.current;
    if (!element) return;
    const place = () => {
      const size = { width: element.offsetWidth, height: element.offsetHeight };
      setPosition(computePopoverPosition(triggerRect, size, placement, offset));
    };
    place();
    const observer = new ResizeObserver(place);
    observer.observe(element);
    return () => observer.disconnect();
  }, [triggerRect, placement, offset]);

  useEffect(() => {
    const listeners = new AbortController();
    const options = { capture: true, signal: listeners.signal };
    const isInside = (target: EventTarget | null) =>
      target instanceof Node && ref.current?.contains(target) === true;

    const closeOnEscape = (event: KeyboardEvent) => {
      if (event.key !== 'Escape') return;
      // A card takes the key for itself; a tooltip is only in the way of what the key is meant for.
      if (interactive) event.stopPropagation();
      if (isInside(document.activeElement)) trigger?.focus({ preventScroll: true });
      closePopover();
    };
    /** The card stands behind its trigger, though it comes last in the page. */
    const moveByTab = (event: KeyboardEvent) => {
      if (event.key !== 'Tab' || !trigger) return;
      const stops = [...(ref.current?.querySelectorAll<HTMLElement>(FOCUSABLE) ?? [])];
      const { activeElement } = document;
      if (activeElement === trigger && !event.shiftKey && stops[0]) {
        event.preventDefault();
        stops[0].focus();
      } else if (
        isInside(activeElement) &&
        (event.shiftKey ? activeElement === stops[0] : activeElement === stops.at(-1))
      ) {
        // From there the key goes on as if there were no card.
        if (event.shiftKey) event.preventDefault();
        trigger.focus({ preventScroll: true });
        closePopover();
      }
    };
    const closeOnScroll = (event: Event) => {
      if (!interactive || !isInside(event.target)) closePopover();
    };
    const closeOnPress = (event: PointerEvent) => {
      if (!isInside(event.target) && !isWithin(triggerRect, event)) closePopover();
    };
    window.addEventListener('keydown', closeOnEscape, options);
    window.addEventListener('keydown', moveByTab, options);
    window.addEventListener('scroll', closeOnScroll, options);
    if (interactive) window.addEventListener('pointerdown', closeOnPress, options);
    return () => listeners.abort();
  }, [interactive, trigger, triggerRect]);

  const position = { transform: `translate(${Math.round(x)}px, ${Math.round(y)}px)` };
  if (!interactive) {
    return (
      <div
        ref={ref}
        id={POPOVER_ID}
        role="tooltip"
        style={position}
        className={classesOf(styles.note, popover)}
      >
        {popover.content}
      </div>
    );
  }

  const leave = () => {
    if (!isHeld(ref.current)) onLeave?.();
  };
  const leaveWithFocus = (event: FocusEvent) => {
    if (event.relatedTarget && !event.currentTarget.contains(event.relatedTarget)) onLeave?.();
  };
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the card itself does nothing; it only notices being used.
    <div
      ref={ref}
      id={POPOVER_ID}
      tabIndex={-1}
      data-ignore-outside-click=""
      style={position}
      className={classesOf(styles.card, popover)}
      onMouseDown={focusCard}
      onPointerEnter={onEnter}
      onPointerLeave={leave}
      onFocus={onEnter}
      onBlur={leaveWithFocus}
    >
      {popover.content}
    </div>
  );
}

function classesOf(kind: string | undefined, { className = '' }: PopoverState): string {
  return `${styles.popover} ${kind} ${className}`;
}

/** So that the text of a card can be selected and copied with the keyboard. */
function focusCard(event: MouseEvent<HTMLElement>): void {
  if (event.target instanceof Element && event.target.closest(FOCUSABLE)) return;
  event.currentTarget.focus({ preventScroll: true });
}

/** Whether its user is still busy with the card although the pointer has left it. */
function isHeld(card: HTMLElement | null): boolean {
  const selection = window.getSelection();
  const hasSelection =
    selection !== null && !selection.isCollapsed && card?.contains(selection.anchorNode) === true;
  return hasSelection || card?.contains(document.activeElement) === true;
}

function isWithin(rect: AnchorRect, { clientX, clientY }: PointerEvent): boolean {
  return clientX >= rect.left && clientX <= rect.right && clientY >= rect.top && clientY <= rect.bottom;
}
