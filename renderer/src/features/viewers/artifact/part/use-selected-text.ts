import { useCallback, useSyncExternalStore } from 'react';
import type { FilePart } from '#shared/service-api/file-targets.ts';

/** So much of the text around a passage tells it from others that read the same. */
const CONTEXT_LENGTH = 200;

/** The text that is selected in an element, or in a frame within it. Empty without a selection. */
export function useSelectedText(element: HTMLElement | null): string {
  const subscribe = useCallback(
    (onChange: () => void) => {
      const pages: Document[] = [];
      const follow = (page: Document | null) => {
        if (!page) return;
        page.addEventListener('selectionchange', onChange);
        pages.push(page);
      };
      const followFrame = ({ target }: Event) => {
        if (target instanceof HTMLIFrameElement) follow(target.contentDocument);
      };
      follow(document);
      for (const frame of framesIn(element)) follow(frame.contentDocument);
      element?.addEventListener('load', followFrame, { capture: true });
      return () => {
        element?.removeEventListener('load', followFrame, { capture: true });
        for (const page of pages) page.removeEventListener('selectionchange', onChange);
      };
    },
    [element],
  );
  return useSyncExternalStore(subscribe, () => selectionIn(element)?.toString().trim() ?? '');
}

/** The selected passage with the text around it. */
export function readPassage(element: HTMLElement | null): Extract<FilePart, { kind: 'passage' }> | undefined {
  const range = selectionIn(element)?.getRangeAt(0);
  const root =
    range?.startContainer.ownerDocument === document ? element : range?.startContainer.ownerDocument?.body;
  if (!range || !root) return undefined;
  const [before, after] = [range.cloneRange(), range.cloneRange()];
  before.selectNodeContents(root);
  before.setEnd(range.startContainer, range.startOffset);
  after.selectNodeContents(root);
  after.setStart(range.endContainer, range.endOffset);
  return {
    kind: 'passage',
    text: range.toString(),
    before: before.toString().slice(-CONTEXT_LENGTH),
    after: after.toString().slice(0, CONTEXT_LENGTH),
  };
}

function selectionIn(element: HTMLElement | null): Selection | undefined {
  const selections = [document, ...framesIn(element).map((frame) => frame.contentDocument)].map((page) =>
    page?.getSelection(),
  );
  return (
    selections.find((selection) => {
      if (!selection || selection.isCollapsed || !selection.toString().trim()) return false;
      const { commonAncestorContainer: place } = selection.getRangeAt(0);
      return place.ownerDocument !== document || element?.contains(place);
    }) ?? undefined
  );
}

function framesIn(element: HTMLElement | null): HTMLIFrameElement[] {
  return [...(element?.querySelectorAll('iframe') ?? [])];
}
