import { useAtomValue } from 'jotai';
import { useMemo, useState } from 'react';
import { useTranslation } from 'react-i18next';
import {
  filePanel,
  openPanelInPane,
  type PaneId,
  type PanelStates,
  updatePanel,
} from '#renderer/features/panels/panels.ts';
import { md5ToDocumentAtom, pathToMd5Atom, syncablePathsAtom } from '#renderer/features/project/documents.ts';
import { projectPathAtom } from '#renderer/features/project/project.ts';
import { Button } from '#renderer/shared/components/controls/button.tsx';
import { Segments } from '#renderer/shared/components/controls/segments.tsx';
import { Failure } from '#renderer/shared/components/feedback/failure.tsx';
import { Pending } from '#renderer/shared/components/feedback/pending.tsx';
import { fileGroupOf } from '#renderer/shared/components/icons/file-group.ts';
import type { Citation } from '#shared/service-api/conversations.ts';
import type { Evidence } from '#shared/service-api/evidence.ts';
import { PathLine, usePathNames } from '../file-breadcrumb.tsx';
import { citationTargetOf } from '../passage/citation-target.ts';
import { citedPathAtom } from '../passage/cited-path.ts';
import { InfoNotice } from '../passage/info-notice.tsx';
import styles from './evidence-view.module.css';
import { ExcerptView } from './excerpt-view.tsx';
import { findSource } from './find-source.ts';
import { PagePreview } from './page-preview.tsx';
import { useEvidence } from './use-evidence.ts';

type EvidenceViewProps = PanelStates['evidence'] & { pane: PaneId };

/** A cited passage as it was, and the way to its document as it is. */
export function EvidenceView({ conversationId, citation, number, click = '', pane }: EvidenceViewProps) {
  const { t } = useTranslation('chat', { keyPrefix: 'blockEvidence' });
  const { t: tv } = useTranslation('viewers', { keyPrefix: 'evidencePanel' });
  const [place, setPlace] = useState(0);
  const found = useEvidence(conversationId, citation.ref_id, {
    place,
    pages: citation.highlight_strategy === 'page_text',
  });
  const { evidence } = found;
  const { path, hasChanged } = useSource(citation, evidence);
  const [view, setView] = useState('page');
  const { pages = [] } = evidence ?? {};

  const openSource = () => {
    if (path === undefined) return;
    const panel = filePanel(path);
    openPanelInPane({ panel, targetPane: pane });
    updatePanel(panel, { citation: citationTargetOf(citation, `${click}:source`, number) });
  };
  const way = path !== undefined && (
    <Button size="small" onClick={openSource}>
      {t('openSource')}
    </Button>
  );

  const views = (
    <Segments
      label={t('open')}
      labelHidden
      options={[
        { value: 'page', label: t('pagePreview') },
        { value: 'text', label: t('readingView') },
      ]}
      value={view}
      onChange={setView}
    />
  );

  return (
    <div className={styles.panel} data-ui="viewer.evidence">
      <EvidencePath citation={citation} evidence={evidence} />
      {evidence?.excerpt ? (
        <>
          {hasChanged && <InfoNotice text={tv('sourceChanged')}>{way}</InfoNotice>}
          {view === 'page' && pages.length > 0 ? (
            <PagePreview pages={pages} number={number} click={click}>
              {views}
            </PagePreview>
          ) : (
            <>
              {pages.length > 0 && <div className={styles.views}>{views}</div>}
              <ExcerptView
                excerpt={evidence.excerpt}
                places={citation.places}
                place={place}
                onPlace={setPlace}
                number={number}
                click={click}
                isLoading={found.isLoading}
                onMore={found.showMore}
              />
            </>
          )}
        </>
      ) : found.isUnavailable || evidence ? (
        <div className={styles.message}>
          <p>{evidence ? tv('empty') : t('unavailable')}</p>
          {way}
        </div>
      ) : found.hasFailed ? (
        <Failure title={tv('loadFailed')} onRetry={found.retry} retrying={found.isLoading} />
      ) : (
        <div className={styles.message}>
          <Pending label={t('loading')} />
        </div>
      )}
    </div>
  );
}

/** The document as it is now, if the project still has it. */
function useSource({ document_id, filename }: Citation, evidence: Evidence | undefined) {
  const unchangedPath = useAtomValue(citedPathAtom)(document_id);
  const paths = useAtomValue(syncablePathsAtom);
  const projectPath = useAtomValue(projectPathAtom);
  const hashes = useAtomValue(pathToMd5Atom);
  const documents = useAtomValue(md5ToDocumentAtom);
  const origin = { filename: evidence?.filename ?? filename, filePath: evidence?.file_path };
  const todaysPath = useMemo(
    () => findSource(paths, { filename: origin.filename, filePath: origin.filePath }, projectPath),
    [paths, origin.filename, origin.filePath, projectPath],
  );
  return {
    path: unchangedPath ?? todaysPath,
    hasChanged: hashes !== null && documents !== null && unchangedPath === undefined,
  };
}

function EvidencePath({ citation, evidence }: { citation: Citation; evidence: Evidence | undefined }) {
  const { t } = useTranslation('viewers');
  const filename = evidence?.filename ?? citation.filename ?? '';
  const names = usePathNames(evidence?.file_path ?? filename);
  const group = fileGroupOf(filename);
  const place = citation.cell_range
    ? t('evidenceSheetNameLocation', { filename, name: citation.cell_range.sheet_name })
    : citation.highlight_strategy !== 'page_text' || group === 'web'
      ? filename
      : t(group === 'presentation' ? 'evidenceSlideLocation' : 'evidencePageLocation', {
          filename,
          number: citation.page_number,
        });
  return (
    <PathLine names={[...names.slice(0, -1), place]}>
      {evidence?.revision !== undefined && (
        <span className={styles.revision}>
          {t('evidencePanel.fileRevision', { revision: evidence.revision })}
        </span>
      )}
    </PathLine>
  );
}
