import { type ComponentProps, type ReactNode, useState } from 'react';
import styles from './media-frame.module.css';

interface MediaFrameProps {
  image?: string;
  /** What the image shows, in words. */
  alt?: string;
  video?: string;
  /** For a video, beside its source. */
  playback?: Pick<ComponentProps<'video'>, 'controls' | 'muted' | 'loop'>;
  /** Stands there when nothing can be loaded. */
  children?: ReactNode;
}

/** An area of 16 to 9 with a picture or a video that plays by itself. */
export function MediaFrame({ image, video, ...rest }: MediaFrameProps) {
  const source = video ?? image;
  // Each source begins afresh.
  return source && <LoadingMedia key={source} image={image} video={video} {...rest} />;
}

function LoadingMedia({ image, alt = '', video, playback, children }: MediaFrameProps) {
  const [state, setState] = useState<'loading' | 'loaded' | 'failed'>('loading');
  const events = { onError: () => setState('failed') };
  const loaded = () => setState('loaded');
  return (
    <div className={styles.frame} data-state={state}>
      {state === 'failed' && children}
      {video ? (
        <video
          src={video}
          // Without controls it cannot take the focus, but says that it could: a dialog would hold it fast.
          tabIndex={playback?.controls ? undefined : -1}
          autoPlay
          playsInline
          {...playback}
          {...events}
          onLoadedData={loaded}
        />
      ) : (
        <img src={image} alt={alt} {...events} onLoad={loaded} />
      )}
    </div>
  );
}
