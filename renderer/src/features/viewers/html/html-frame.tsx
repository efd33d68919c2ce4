/*
 * Renders a cleaned HTML document in a sandboxed iframe and works on its DOM from outside. Loading
 * the frame puts its document into state, and the effects start from there: one attaches clicks
 * and wheel zoom, one fits the frame's height, one marks the citation and scrolls to it. The order
 * of the two layout effects matters, because the marks are measured in a frame that already has
 * its full height. Both of them write the passage state, which places the bookmark beside the
 * text.
 */
import { useContext, useEffect, useLayoutEffect, useMemo, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { OpenRelativeLink } from '#renderer/shared/links/relative-links.ts';
import { Bookmark } from '../passage/bookmark.tsx';
import { CitationNotFoundNotice } from '../passage/citation-not-found-notice.tsx';
import type { CitationTarget } from '../passage/citation-target.ts';
import { revealPassage } from '../passage/reveal-passage.ts';
import { FindInText } from '../text/find-in-text.tsx';
import { listenToWheelZoom } from '../zoom/wheel-zoom.ts';
import { ZoomControls } from '../zoom/zoom-controls.tsx';
import { followLink } from './follow-link.ts';
import styles from './html-frame.module.css';
import { makeInertDocument } from './inert-document.ts';
import { markQuotes, unmark } from './mark-quotes.ts';

interface HtmlFrameProps {
  html: string;
  title: string;
  citation?: CitationTarget;
  onShown?(): void;
}

/**
 * Shows untrusted HTML. The frame runs no scripts, so this page handles everything in it:
 * marks, zoom and links. The frame is as high as its document, and the pane scrolls it.
 */
export function HtmlFrame({ html, title, citation, onShown }: HtmlFrameProps) {
  const { t } = useTranslation('viewers');
  // Kept between renders, so that zooming or moving the bookmark doesn't clean the whole document
  // again.
  const source = useMemo(() => makeInertDocument(html), [html]);
  const viewerRef = useRef<HTMLDivElement>(null);
  const scrollerRef = useRef<HTMLDivElement>(null);
  const frameRef = useRef<HTMLIFrameElement>(null);
  // True until a citation has been found once. A citation that isn't found leaves it true, so the
  // next one still counts as the first view.
  const isFirstView = useRef(true);
  const openRelativeLink = useContext(OpenRelativeLink);
  const [page, setPage] = useState<Document>();
  const [zoom, setZoom] = useState(1);
  // The top is in pixels from the top of the frame's document. Undefined while no citation is
  // being shown, so neither the notice nor the bookmark appears.
  const [passage, setPassage] = useState<{ isMissing: boolean; top: number }>();

  // Runs again when a callback changes its identity, and then calls onShown again, so parents
  // should pass stable functions.
  useEffect(() => {
    if (!page) return;
    onShown?.();
    const follow = (event: MouseEvent) => followLink(event, openRelativeLink);
    page.addEventListener('click', follow);
    // The update starts from the current zoom, so turning the wheel quickly adds up and the
    // listener needn't be attached anew for each step.
    const stop = listenToWheelZoom(page, (factor) => setZoom((current) => clamp(current * factor)));
    return () => {
      page.removeEventListener('click', follow);
      stop();
    };
  }, [page, onShown, openRelativeLink]);

  useLayoutEffect(() => {
    const [scroller, frame] = [scrollerRef.current, frameRef.current];
    if (!page || !scroller || !frame) return;
    // A new pane width or zoom wraps the lines differently, so the bookmark's place is read again
    // after every fit.
    const adapt = () => {
      fitToDocument(frame, page, scroller, zoom);
      const first = page.querySelector('mark[data-passage]');
      if (first) setPassage({ isMissing: false, top: first.getBoundingClientRect().top });
    };
    adapt();
    const observer = new ResizeObserver(adapt);
    observer.observe(scroller);
    return () => observer.disconnect();
  }, [page, zoom]);

  // A new citation object marks and scrolls again, even if its quotes are the same.
  useLayoutEffect(() => {
    const [scroller, frame] = [scrollerRef.current, frameRef.current];
    if (!page || !scroller || !frame || !citation) return;
    const marks = markQuotes(page, citation.quotes);
    const [first] = marks;
    setPassage({ isMissing: !first, top: first?.getBoundingClientRect().top ?? 0 });
    if (!first) return;
    // The mark's position counts from the top of the frame's own viewport, so the frame's position
    // is added. With the frame at 100, the mark at 500 and the scroller at 40, the distance is
    // 560. It is a function, so that it can be measured again after the layout has changed.
    const distance = () =>
      frame.getBoundingClientRect().top +
      first.getBoundingClientRect().top -
      scroller.getBoundingClientRect().top;
    const stop = revealPassage({ scroller, distance }, isFirstView.current);
    isFirstView.current = false;
    // The old marks have to go before the next citation's are set, since the fit takes the first
    // passage mark in the page for the current one.
    return () => {
      stop();
      unmark(marks);
      setPassage(undefined);
    };
  }, [page, citation]);

  return (
    <div ref={viewerRef} className={styles.viewer}>
      <FindInText viewerRef={viewerRef} content={page ?? null} />
      {passage?.isMissing && <CitationNotFoundNotice />}
      <div className={styles.body}>
        <div ref={scrollerRef} className={styles.scroller} tabIndex={-1} data-searched="">
          <div className={styles.paper}>
            <iframe
              ref={frameRef}
              title={title}
              className={styles.frame}
              sandbox="allow-same-origin"
              srcDoc={source}
              onLoad={({ currentTarget }) => setPage(currentTarget.contentDocument ?? undefined)}
            />
            {citation?.number && passage && !passage.isMissing && (
              <span className={styles.place} style={{ top: passage.top }}>
                <Bookmark number={citation.number} />
              </span>
            )}
          </div>
        </div>
        <ZoomControls
          zoom={zoom}
          onZoom={(next) => setZoom(clamp(next))}
          resetLabel={t('htmlZoomReset')}
          hint={t('htmlZoomHint')}
        />
      </div>
    </div>
  );
}

/** Measured at the height of the pane, since an element with `height: 100vh` would grow with every measurement. */
function fitToDocument(frame: HTMLIFrameElement, page: Document, scroller: HTMLElement, zoom: number): void {
  // Making the frame as low as the pane shortens the scrolled content, which can push the scroll
  // position back to the top. It is put back at the end.
  const { scrollTop } = scroller;
  const { documentElement: root } = page;
  root.style.setProperty('zoom', String(zoom));
  frame.style.height = `${scroller.clientHeight}px`;
  // Hidden, since a scroll bar would make the lines shorter while they are measured.
  root.style.setProperty('overflow-y', 'hidden');
  // What the root lacks in height is taken by a horizontal scroll bar. A frame of 600 with a root
  // of 585 gives 15, so content 2000 high gets a frame of 2015 and its last lines aren't covered.
  const scrollbarHeight = frame.clientHeight - root.clientHeight;
  frame.style.height = `${root.scrollHeight + scrollbarHeight}px`;
  root.style.removeProperty('overflow-y');
  scroller.scrollTop = scrollTop;
}

/**
 * Keeps the zoom between a quarter and four times: 3.9 enlarged by 1.1 would be 4.29 and becomes
 * 4.
 */
function clamp(zoom: number): number {
  return Math.min(4, Math.max(0.25, zoom));
}
