import { type PointerEvent, useEffect, useRef } from 'react';

const LONG_PRESS_MS = 1000;

interface LongPressOptions {
  onPress: () => void;
  /** Called while the button is still held; its release is then no press. */
  onLongPress: () => void;
}

/** Handlers for a button that means more when it is held down. */
export function useLongPress({ onPress, onLongPress }: LongPressOptions) {
  const timerRef = useRef<ReturnType<typeof setTimeout>>(undefined);
  const hasFiredRef = useRef(false);
  const release = () => clearTimeout(timerRef.current);
  useEffect(() => () => clearTimeout(timerRef.current), []);

  return {
    onPointerDown: (event: PointerEvent) => {
      if (event.button !== 0) return;
      release();
      hasFiredRef.current = false;
      timerRef.current = setTimeout(() => {
        hasFiredRef.current = true;
        onLongPress();
      }, LONG_PRESS_MS);
    },
    onPointerUp: release,
    onPointerLeave: release,
    onPointerCancel: release,
    onClick: () => {
      if (!hasFiredRef.current) onPress();
      hasFiredRef.current = false;
    },
  };
}
