import type { Editor } from '@tiptap/core';
import { type MouseEvent, useLayoutEffect, useRef } from 'react';
import { openExternalLink } from '#renderer/shared/links/open-external-link.ts';
import page from '../page/canvas-page.module.css';

/** Shows the editor's own element, which is kept when the page closes. So going back to a tab builds nothing again. */
export function EditorPage({ editor }: { editor: Editor }) {
  const ref = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => {
    const { dom } = editor.view;
    const paper = ref.current;
    const home = document.createElement('div');
    paper?.append(dom);
    return () => {
      // Another pane may already show the element.
      if (paper?.contains(dom)) home.append(dom);
    };
  }, [editor]);
  return (
    <div ref={ref} className={page.page} data-ui="canvas-editor.page" onClickCapture={openClickedLink} />
  );
}

function openClickedLink(event: MouseEvent): void {
  const link = event.target instanceof Element && event.target.closest('a[href]');
  if (!link) return;
  event.preventDefault();
  event.stopPropagation();
  void openExternalLink(safeExternalUrl(link.getAttribute('href') ?? ''));
}

/** Returns an empty text for all but http and https addresses. */
export function safeExternalUrl(href: string): string {
  const url = URL.parse(href);
  return url && ['http:', 'https:'].includes(url.protocol) ? url.href : '';
}
