import { type RefObject, useEffect, useState } from 'react';
import { FindBar, type Matches } from '../find/find-bar.tsx';
import { listenToFindKeys } from '../find-keys.ts';
import { TextSearch } from './text-search.ts';

interface FindInTextProps {
  /** Hears the keys; what it holds last is the text. */
  viewerRef: RefObject<HTMLElement | null>;
  /** A search that is open goes on in a text that has changed. */
  content: string | null;
}

/** A bar above a text, by the usual keys. */
export function FindInText({ viewerRef, content }: FindInTextProps) {
  const [isFinding, setIsFinding] = useState(false);
  const [search, setSearch] = useState<TextSearch | null>(null);
  const [matches, setMatches] = useState<Matches>({ current: 0, total: 0 });

  useEffect(() => {
    const viewer = viewerRef.current;
    return viewer ? listenToFindKeys(viewer, () => setIsFinding(true)) : undefined;
  }, [viewerRef]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: another content has other places.
  useEffect(() => {
    const text = viewerRef.current?.lastElementChild;
    setSearch(text instanceof HTMLElement && isFinding ? new TextSearch(text, setMatches) : null);
  }, [viewerRef, isFinding, content]);

  const close = () => {
    setIsFinding(false);
    const text = viewerRef.current?.lastElementChild;
    // The keys scroll it, as before the search.
    if (text instanceof HTMLElement) text.focus({ preventScroll: true, focusVisible: false });
  };
  return search && <FindBar view={search} matches={matches} onClose={close} />;
}
