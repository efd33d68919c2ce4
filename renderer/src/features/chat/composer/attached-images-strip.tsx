import { useAtomValue } from 'jotai';
import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { type ComposerKey, composers } from '#renderer/features/page-values/composer.ts';
import { Dialog } from '#renderer/shared/components/dialogs/dialog.tsx';
import { ImageAttachmentThumbnail } from '#renderer/shared/components/image-attachment-thumbnail.tsx';
import styles from './composer.module.css';

const states = { uploading: 'uploading', uploaded: 'success', failed: 'error' } as const;

/** The pictures that go with the question. */
export function AttachedImagesStrip({ contextKey }: { contextKey: ComposerKey }) {
  const { t } = useTranslation('chat');
  const composer = composers[contextKey];
  const images = useAtomValue(composer.attachedImagesAtom);
  const [enlarged, setEnlarged] = useState<string>();
  if (images.length === 0) return null;
  const caption = t('attachedImageCount', { count: images.length });
  return (
    <section className={styles.images} aria-label={caption}>
      {images.map(({ id, previewUrl, status }) => (
        <ImageAttachmentThumbnail
          key={id}
          image={{ id, url: previewUrl, status: states[status] }}
          onImageClick={setEnlarged}
          onRemove={(removed) => composer.removeAttachedImages([removed])}
        />
      ))}
      <Dialog
        open={enlarged !== undefined}
        onOpenChange={() => setEnlarged(undefined)}
        title={caption}
        className={styles.enlarged}
      >
        <img src={enlarged} alt="" />
      </Dialog>
    </section>
  );
}
