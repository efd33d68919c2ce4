import { type RefObject, useEffect, useLayoutEffect, useState } from 'react';
import { flushSync } from 'react-dom';
import { isCommandKey } from '#renderer/shared/keyboard/keys.ts';
import { FindBar, type Matches } from '../find/find-bar.tsx';
import { listenToFindKeys } from '../find-keys.ts';
import { TextSearch } from './text-search.ts';

interface FindInTextProps {
  /** The element that receives the keys. It contains the scrolling element, which has an attribute to find it by. */
  viewerRef: RefObject<HTMLElement | null>;
  /** The text or the document of a frame. An open search is repeated when it changes. */
  content: string | Document | null;
}

/** The find bar of a text, opened by the usual keys. */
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
    // Key events in a frame don't reach this page.
    const listen = (event: KeyboardEvent) => {
      if (!isCommandKey(event, 'KeyF')) return;
      event.preventDefault();
      // React renders events of another document later, and the next key would still go to the frame.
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
    // So that the keys scroll the text again.
    scrollerIn(viewerRef.current)?.focus({ preventScroll: true, focusVisible: false });
  };
  return search && <FindBar view={search} matches={matches} onClose={close} />;
}

function scrollerIn(viewer: HTMLElement | null): HTMLElement | null {
  return viewer?.querySelector<HTMLElement>('[data-searched]') ?? null;
}
