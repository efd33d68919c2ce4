import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { openEvidence } from '#renderer/features/viewers/evidence/evidence-panel.tsx';
import { useEvidence } from '#renderer/features/viewers/evidence/use-evidence.ts';
import { PlaceChoice } from '#renderer/features/viewers/passage/place-choice.tsx';
import { Button } from '#renderer/shared/components/controls/button.tsx';
import { Pending } from '#renderer/shared/components/feedback/pending.tsx';
import type { Citation } from '#shared/service-api/conversations.ts';
import { knownTitle } from '../conversations/conversation-api.ts';
import styles from './block-evidence.module.css';
import { CitedWords } from './cited-words.tsx';
import { SourceLocation } from './source-note.tsx';

interface CitedSourceProps {
  conversationId: string;
  citation: Citation;
  /** The number of the reference in the answer. */
  number: string;
  onOpenSource(): void;
}

/** A cited passage as it was when it was cited. */
export function CitedSource({ conversationId, citation, number, onOpenSource }: CitedSourceProps) {
  const { t } = useTranslation('chat');
  const [place, setPlace] = useState(0);
  const { places = [] } = citation;
  const wanted = { place, reach: 0 };
  const found = useEvidence(conversationId, citation.ref_id, wanted);
  const { evidence, isLoading, hasFailed, isUnavailable, retry } = found;
  const excerpt = evidence?.excerpt;
  const [before, after] = t('sourceReference.label', { referenceNumber: number, location: '\n' }).split('\n');
  const showPage = () => {
    const title = knownTitle(conversationId);
    openEvidence({ conversationId, citation, number, title, click: crypto.randomUUID() });
  };
  return (
    <div className={styles.source}>
      <header>
        <h4>
          {before}
          <SourceLocation citation={citation} lines={excerpt?.kind === 'text' ? excerpt.cited : undefined} />
          {after}
        </h4>
        <button type="button" className={styles.link} onClick={onOpenSource}>
          {t('blockEvidence.openSource')}
        </button>
      </header>
      {places.length > 1 && (
        <PlaceChoice
          label={t('blockEvidence.locations')}
          places={places}
          lines={excerpt?.kind === 'text' ? excerpt.places : undefined}
          place={place}
          onChoose={setPlace}
        />
      )}
      {excerpt && <CitedWords excerpt={excerpt} />}
      {excerpt === null && <p>{t('blockEvidence.noExcerpt')}</p>}
      {isUnavailable && <p>{t('blockEvidence.unavailable')}</p>}
      {hasFailed && !isUnavailable && (
        <p>
          {t('blockEvidence.unavailable')}{' '}
          <Button variant="ghost" size="small" loading={isLoading} onClick={retry}>
            {t('blockEvidence.retry')}
          </Button>
        </p>
      )}
      {!evidence && !hasFailed && !isUnavailable && <Pending label={t('blockEvidence.loading')} />}
      {excerpt?.kind === 'page' && (
        <button type="button" className={styles.link} onClick={showPage}>
          {t('blockEvidence.pagePreview')}
        </button>
      )}
    </div>
  );
}
