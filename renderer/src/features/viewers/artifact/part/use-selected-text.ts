import { useCallback, useSyncExternalStore } from 'react';
import type { FilePart } from '#shared/service-api/file-targets.ts';

/** How much text around a passage is sent, to tell it apart from others with the same words. */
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
        if (!(target instanceof HTMLIFrameElement)) return;
        follow(target.contentDocument);
        onChange();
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
  return useSyncExternalStore(subscribe, () => selectedIn(element)?.text ?? '');
}

/** The selected passage with the text around it. */
export function readPassage(element: HTMLElement | null): Extract<FilePart, { kind: 'passage' }> | undefined {
  const selected = selectedIn(element);
  if (!selected) return undefined;
  const { root, range } = selected;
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

interface SelectedText {
  /** The element, or the body of a frame in it. */
  root: HTMLElement;
  range: Range;
  text: string;
}

function selectedIn(element: HTMLElement | null): SelectedText | undefined {
  for (const root of [element, ...framesIn(element).map((frame) => frame.contentDocument?.body)]) {
    const selection = root?.ownerDocument.getSelection();
    if (!root || !selection || selection.isCollapsed) continue;
    const range = selection.getRangeAt(0).cloneRange();
    if (!range.intersectsNode(root)) continue;
    // A triple click on the last paragraph also selects the place where the text after it begins.
    const isWithin = root.contains(range.commonAncestorContainer);
    if (!root.contains(range.startContainer)) range.setStart(root, 0);
    if (!root.contains(range.endContainer)) range.setEnd(root, root.childNodes.length);
    const text = (isWithin ? selection : range).toString().trim();
    if (text) return { root, range, text };
  }
  return undefined;
}

function framesIn(element: HTMLElement | null): HTMLIFrameElement[] {
  return [...(element?.querySelectorAll('iframe') ?? [])];
}
