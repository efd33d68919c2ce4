/*
 * Turns the composer's attached pictures into entries for a strip and passes removals back by id.
 * The list is held in the composer's atom, which the controller also reads on sending.
 */
import { useAtomValue } from 'jotai';
import { type ComposerKey, composers } from '#renderer/features/composer/composer.ts';
import { ImageStrip } from '../images/image-strip.tsx';
import styles from './composer.module.css';

/**
 * The strip has its own words for an upload's state: a picture that is uploaded shows as success.
 */
const states = { uploading: 'uploading', uploaded: 'success', failed: 'error' } as const;

/** The pictures that will be sent with the question. */
export function AttachedImagesStrip({ contextKey }: { contextKey: ComposerKey }) {
  const composer = composers[contextKey];
  const images = useAtomValue(composer.attachedImagesAtom);
  if (images.length === 0) return null;
  return (
    <div className={styles.images}>
      <ImageStrip
        images={images.map(({ id, previewUrl, status }) => ({
          id,
          url: previewUrl || undefined,
          status: states[status],
        }))}
        onRemove={(removed) => composer.removeAttachedImages([removed])}
      />
    </div>
  );
}
