import { Copy, Download, History } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { IconButton } from '#renderer/shared/components/controls/icon-button.tsx';
import { fileGroupOf } from '#renderer/shared/components/icons/file-group.ts';
import { FileTypeIcon } from '#renderer/shared/components/icons/file-type-icon.tsx';
import type { Artifact } from '#shared/service-api/artifacts.ts';
import { copyArtifactImage, downloadArtifact } from '../../viewers/artifact/download-artifact.ts';
import styles from './artifact-card.module.css';
import { openArtifact, openPreviousVersion } from './artifact-panels.ts';

/** A file created by an answer, which can be opened and downloaded. */
export function ArtifactCard({ artifact, conversationId }: { artifact: Artifact; conversationId: string }) {
  const { t } = useTranslation('chat');
  const { filename, kind, version_number: version, design, orientation } = artifact;
  const facts =
    design === undefined
      ? [
          t(`artifactType.${kind}`),
          version > 1 && t('artifactVersion', { version }),
          orientation && t(`generatedWorkbookOrientation_${orientation}`),
        ]
      : [
          t('presentationDraft'),
          t('presentationRevision', { version }),
          `${t('presentationProfile')}: ${design}`,
        ];
  return (
    <div className={styles.card}>
      <button type="button" className={styles.open} onClick={() => openArtifact(artifact, conversationId)}>
        <FileTypeIcon group={fileGroupOf(filename)} />
        <span className={styles.name}>{filename}</span>
        <small>{facts.filter(Boolean).join(' · ')}</small>
      </button>
      {version > 1 && (
        <IconButton
          label={t('artifactPreviousVersion')}
          icon={<History size={16} />}
          onClick={() => openPreviousVersion(artifact, conversationId)}
        />
      )}
      {kind === 'image' && (
        <IconButton
          label={t('artifactCopyImage')}
          icon={<Copy size={16} />}
          onClick={() => void copyArtifactImage(artifact.download_url)}
        />
      )}
      <IconButton
        label={t(design === undefined ? 'artifactDownload' : 'presentationExport')}
        icon={<Download size={16} />}
        onClick={() => void downloadArtifact(artifact.download_url)}
      />
    </div>
  );
}
