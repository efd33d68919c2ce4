import { useState, useSyncExternalStore } from 'react';

const NARROW = '(width < 1100px)';

/** The folders stand beside the work where there is room; elsewhere they come over it when they are asked for. */
export function useFolderColumn() {
  const isOver = useSyncExternalStore(watchWidth, () => matchMedia(NARROW).matches);
  const [isWanted, setIsWanted] = useState(true);
  const [isAsked, setIsAsked] = useState(false);
  const set = isOver ? setIsAsked : setIsWanted;
  return {
    isOver,
    isOpen: isOver ? isAsked : isWanted,
    open: () => set(true),
    close: () => set(false),
  };
}

function watchWidth(onChange: () => void): () => void {
  const query = matchMedia(NARROW);
  query.addEventListener('change', onChange);
  return () => query.removeEventListener('change', onChange);
}
