import { useTranslation } from 'react-i18next';
import type { Artifact } from '#shared/service-api/artifacts.ts';
import styles from './artifact-card.module.css';
import { ArtifactCard } from './artifact-card.tsx';

interface ArtifactCardsProps {
  artifacts: readonly Artifact[];
  conversationId: string;
}

/** The files that an answer made. */
export function ArtifactCards({ artifacts, conversationId }: ArtifactCardsProps) {
  const { t } = useTranslation('chat');
  const count = artifacts.length;
  return (
    <div className={styles.cards}>
      {count > 1 && <p>{t('artifactDownloadCount', { count })}</p>}
      {artifacts.map((artifact) => (
        <ArtifactCard key={artifact.artifact_id} artifact={artifact} conversationId={conversationId} />
      ))}
    </div>
  );
}
