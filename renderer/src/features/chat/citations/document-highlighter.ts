import {
  activePanelIdAtom,
  filePanel,
  findPaneByPanelId,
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
  /** For a document that isn't open yet. An open one stays where its reader has put it. */
  targetPane: PaneId;
}

/** Opens documents at cited passages, one at a time. */
export class DocumentHighlighter {
  #abandon = () => {};

  /** Resolves when the passage is shown, or when the user has opened something else. Rejects if it can't be shown. */
  openAndHighlight({ filePath, citation, targetPane }: Passage): Promise<void> {
    this.#abandon();
    const { promise, resolve, reject } = Promise.withResolvers<void>();
    const { navigation, abandon } = createNavigation(resolve, reject);
    this.#abandon = abandon;
    // Opening a panel removes all marks, so the new one is set afterwards.
    const panel = filePanel(filePath);
    openPanelInPane({ panel, targetPane: findPaneByPanelId(panel.id) ?? targetPane });
    updatePanel(panel, { citation, navigation });
    return promise;
  }
}

/** Removes the marks from all documents. */
export function unhighlight(): void {
  for (const panel of pageStore.get(panelMapAtom).values()) {
    if (panel.type === 'file' && panel.citation) {
      updatePanel(panel, { citation: undefined, navigation: undefined });
    }
  }
}

/** Removes the marks when the user switches to another panel. */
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
      // If another view replaces this one, it attaches before this runs.
      return () => void setTimeout(() => --views === 0 && abandon());
    },
  };
  return { navigation, abandon };
}
