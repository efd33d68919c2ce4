import i18next from 'i18next';
import { Bookmark } from 'lucide-react';
import { z } from 'zod';
import type { PanelKind } from '#renderer/features/panels/panel-kinds.ts';
import { findPaneByPanelId, openPanelInPane } from '#renderer/features/panels/panels.ts';
import { loadLater } from '#renderer/shared/load-later.tsx';
import { Citation } from '#shared/service-api/conversations.ts';

declare module '#renderer/features/panels/panels.ts' {
  interface PanelStates {
    evidence: {
      conversationId: string;
      citation: Citation;
      /** The reference's number in its answer. */
      number: string;
      /** Of its conversation. */
      title?: string;
      /** Another one for each click on the reference. */
      click?: string;
    };
  }
}

const EvidenceView = loadLater(async () => (await import('./evidence-view.tsx')).EvidenceView);

/** Shows a cited passage as it was when it was cited, for documents that have changed or been deleted. */
export const evidencePanelKind: PanelKind<'evidence'> = {
  name: ({ number }) => i18next.t('viewers:evidencePanel.reference', { number }),
  // The numbers of references start again with each answer.
  longerNames: ({ number, title, citation: { highlight_quotes: [quote] = [], cell_range: cells } }) => {
    const name = i18next.t('viewers:evidencePanel.reference', { number });
    const passage = quote ?? (cells && `${cells.sheet_name} ${cells.row_start}`);
    return [
      ...(title ? [i18next.t('viewers:evidencePanel.conversationReference', { number, title })] : []),
      ...(passage ? [`${name}: ${passage}`] : []),
    ];
  },
  icon: () => <Bookmark size={16} aria-hidden="true" />,
  Content: ({ panel, pane }) => <EvidenceView key={panel.id} {...panel} pane={pane} />,
  storedState: z.object({
    conversationId: z.string(),
    citation: Citation,
    number: z.string(),
    title: z.string().optional(),
  }),
  keeper: null,
};

interface Reference {
  conversationId: string;
  citation: Citation;
  number: string;
  title: string;
  click: string;
}

export function openEvidence(reference: Reference): void {
  const id = `evidence:${reference.conversationId}:${reference.citation.ref_id}`;
  const targetPane = findPaneByPanelId(id) ?? 'main';
  openPanelInPane({ panel: { id, type: 'evidence', ...reference }, targetPane });
}
