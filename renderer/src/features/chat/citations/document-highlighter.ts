import {
  activePanelIdAtom,
  filePanel,
  openPanelInPane,
  type PaneId,
  panelMapAtom,
  updatePanel,
} from '#renderer/features/panels/panels.ts';
import type {
  CitationNavigation,
  CitationTarget,
} from '#renderer/features/viewers/passage/citation-target.ts';
import { pageStore } from '#renderer/shared/page-store.ts';

interface Passage {
  filePath: string;
  citation: CitationTarget;
  targetPane: PaneId;
}

/** Opens documents at cited passages, one at a time. */
export class DocumentHighlighter {
  #abandon = () => {};

  /** Resolves when the passage is on view or its reader has gone elsewhere; rejects when it can't be shown. */
  openAndHighlight({ filePath, citation, targetPane }: Passage): Promise<void> {
    this.#abandon();
    const { promise, resolve, reject } = Promise.withResolvers<void>();
    const { navigation, abandon } = createNavigation(resolve, reject);
    this.#abandon = abandon;
    // Opening it clears the marks of what was on view, so its own come after.
    const panel = filePanel(filePath);
    openPanelInPane({ panel, targetPane });
    updatePanel(panel, { citation, navigation });
    return promise;
  }
}

/** Takes the marks out of all documents. */
export function unhighlight(): void {
  for (const panel of pageStore.get(panelMapAtom).values()) {
    if (panel.type === 'file' && panel.citation) {
      updatePanel(panel, { citation: undefined, navigation: undefined });
    }
  }
}

/** A mark belongs to the document that its reader works with. */
export function watchActivePanelHighlight(): () => void {
  return pageStore.sub(activePanelIdAtom, unhighlight);
}

function createNavigation(resolve: () => void, reject: (error: Error) => void) {
  const abandoned = new AbortController();
  let views = 0;
  const abandon = () => {
    abandoned.abort();
    resolve();
  };
  const navigation: CitationNavigation = {
    signal: abandoned.signal,
    settle: (error) => (error ? reject(error) : resolve()),
    attach() {
      views++;
      // A view that is only replaced by another lets go and takes on at once.
      return () => void setTimeout(() => --views === 0 && abandon());
    },
  };
  return { navigation, abandon };
}
