import { useTranslation } from 'react-i18next';
import { Dialog } from '#renderer/shared/components/dialogs/dialog.tsx';
import { MediaFrame } from '#renderer/shared/components/media-frame.tsx';
import styles from './tutorial-video-dialog.module.css';

interface TutorialVideoDialogProps {
  open: boolean;
  onOpenChange: (open: boolean) => void;
  videoSrc: string;
}

export function TutorialVideoDialog({ open, onOpenChange, videoSrc }: TutorialVideoDialogProps) {
  const { t } = useTranslation('content');
  return (
    <Dialog
      open={open}
      onOpenChange={onOpenChange}
      title={t('mainContent.watchTutorial')}
      className={styles.dialog}
    >
      <MediaFrame video={videoSrc} playback={{ controls: true }} />
    </Dialog>
  );
}
