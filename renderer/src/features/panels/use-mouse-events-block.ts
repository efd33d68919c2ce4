import { useEffect, useRef } from 'react';
import { addMouseEventsBlock, createMouseEventsBlockToken, removeMouseEventsBlock } from './panels.ts';

/** Keeps pages inside this one from taking the pointer until it is released, or its owner has gone. */
export function useMouseEventsBlock(name: string) {
  const held = useRef<symbol>(undefined);
  const release = () => {
    if (held.current) removeMouseEventsBlock(held.current);
    held.current = undefined;
  };
  const block = () => {
    release();
    held.current = createMouseEventsBlockToken(name);
    addMouseEventsBlock(held.current);
  };
  // biome-ignore lint/correctness/useExhaustiveDependencies: it reads nothing but the reference.
  useEffect(() => release, []);
  return { block, release };
}
