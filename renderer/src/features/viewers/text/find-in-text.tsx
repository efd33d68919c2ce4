import { type RefObject, useEffect, useLayoutEffect, useState } from 'react';
import { flushSync } from 'react-dom';
import { isCommandKey } from '#renderer/shared/keyboard/keys.ts';
import { FindBar, type Matches } from '../find/find-bar.tsx';
import { listenToFindKeys } from '../find-keys.ts';
import { TextSearch } from './text-search.ts';

interface FindInTextProps {
  /** Hears the keys, and holds the scrolling element, which is marked by an attribute. */
  viewerRef: RefObject<HTMLElement | null>;
  /** The text, or the document in a frame that shows it. An open search goes on when it has changed. */
  content: string | Document | null;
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
  useEffect(() => {
    if (content === null || typeof content === 'string') return;
    // Keys that are pressed in a frame stay there.
    const listen = (event: KeyboardEvent) => {
      if (!isCommandKey(event, 'KeyF')) return;
      event.preventDefault();
      // React takes its time after an event of another document, and the next key would go there, too.
      flushSync(() => setIsFinding(true));
    };
    content.addEventListener('keydown', listen);
    return () => content.removeEventListener('keydown', listen);
  }, [content]);
  useLayoutEffect(() => {
    const scroller = scrollerIn(viewerRef.current);
    const text = typeof content === 'string' ? undefined : content?.body;
    setSearch(scroller && isFinding ? new TextSearch(scroller, setMatches, text) : null);
  }, [viewerRef, isFinding, content]);

  const close = () => {
    setIsFinding(false);
    // The keys scroll it, as before the search.
    scrollerIn(viewerRef.current)?.focus({ preventScroll: true, focusVisible: false });
  };
  return search && <FindBar view={search} matches={matches} onClose={close} />;
}

function scrollerIn(viewer: HTMLElement | null): HTMLElement | null {
  return viewer?.querySelector<HTMLElement>('[data-searched]') ?? null;
}
