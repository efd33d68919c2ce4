import { atom } from 'jotai';
import { useEffect, useRef } from 'react';
import { pageStore } from '#renderer/shared/page-store.ts';

const mouseEventsBlocksAtom = atom<ReadonlySet<symbol>>(new Set<symbol>());

/** False while something needs the pointer that pages inside this one would take for themselves. */
export const mouseEventsEnabledAtom = atom((get) => get(mouseEventsBlocksAtom).size === 0);

export function createMouseEventsBlockToken(name: string): symbol {
  return Symbol(name);
}

export function addMouseEventsBlock(token: symbol): void {
  pageStore.set(mouseEventsBlocksAtom, (tokens) => new Set(tokens).add(token));
}

export function removeMouseEventsBlock(token: symbol): void {
  pageStore.set(mouseEventsBlocksAtom, (tokens) => new Set([...tokens].filter((held) => held !== token)));
}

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
