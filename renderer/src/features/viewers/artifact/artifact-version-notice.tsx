/*
 * Draws a notice with two ways out: a switch to the other version, or dismissal. An 'updated'
 * notice holds the previous version and a 'previous' notice the latest one, so the kind decides
 * both the texts and the target. Both buttons act by updating the panel, and no state is kept
 * here.
 */
import { X } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { Button } from '#renderer/shared/components/controls/button.tsx';
import { IconButton } from '#renderer/shared/components/controls/icon-button.tsx';
import styles from './artifact-version-notice.module.css';
import {
  type ArtifactVersion,
  dismissArtifactVersionNotice,
  type ArtifactVersionNotice as Notice,
  switchArtifactVersion,
} from './artifact-versions.ts';

interface ArtifactVersionNoticeProps {
  panelId: string;
  notice: Notice;
  current: ArtifactVersion;
}

/** Says which version of a file is on view, and offers the other one. */
export function ArtifactVersionNotice({ panelId, notice, current }: ArtifactVersionNoticeProps) {
  const { t } = useTranslation(['viewers', 'common']);
  const isUpdated = notice.kind === 'updated';
  const other = isUpdated ? notice.previous : notice.latest;
  // Going back from version 3 to 2 passes a 'previous' notice that offers 3 again. Going on to the
  // latest version passes no notice.
  const returnNotice: Notice | undefined = isUpdated ? { kind: 'previous', latest: current } : undefined;
  return (
    <div role="status" className={styles.notice}>
      <p>
        {t(isUpdated ? 'previewUpdatedToVersion' : 'previewViewingPreviousVersion', {
          version: current.versionNumber,
        })}
      </p>
      <Button
        variant="ghost"
        size="small"
        onClick={() => switchArtifactVersion(panelId, other, returnNotice)}
      >
        {t(isUpdated ? 'previewShowPreviousVersion' : 'previewShowLatestVersion', {
          version: other.versionNumber,
        })}
      </Button>
      <IconButton
        label={t('common:close')}
        icon={<X size={16} />}
        className={styles.close}
        onClick={() => dismissArtifactVersionNotice(panelId)}
      />
    </div>
  );
}
