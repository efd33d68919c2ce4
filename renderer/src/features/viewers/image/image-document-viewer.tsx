/*
 * Shows a picture with zoom, panning and marks on its cited regions. The element enters state once
 * it has loaded, and only then do the search for regions, the wheel zoom and the controls begin.
 * When regions are known, the zoom is chosen so that they can be read and the pane scrolls to
 * them. Recognition without regions yet means that reading is under way, while an empty list for a
 * citation means that nothing was found.
 */
import { Maximize } from 'lucide-react';
import { useEffect, useLayoutEffect, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { ToolButton } from '#renderer/shared/components/controls/tool-button.tsx';
import { Pending } from '#renderer/shared/components/feedback/pending.tsx';
import { baseName } from '#renderer/shared/paths.ts';
import type { Region } from '#shared/service-api/conversations.ts';
import { CitationNotFoundNotice } from '../passage/citation-not-found-notice.tsx';
import type { CitationTarget } from '../passage/citation-target.ts';
import { MarginBookmark, PassageMarks, topOf } from '../passage/passage-marks.tsx';
import { PictureBeingRead } from '../passage/picture-being-read.tsx';
import { revealPassage } from '../passage/reveal-passage.ts';
import type { Rendering } from '../rendering/rendering-reader.ts';
import { dragToPan } from '../zoom/drag-to-pan.ts';
import { listenToWheelZoom } from '../zoom/wheel-zoom.ts';
import { ZoomControls } from '../zoom/zoom-controls.tsx';
import styles from './image-document-viewer.module.css';
import { useCitedRegions } from './use-cited-regions.ts';
import { usePicture } from './use-picture.ts';

/**
 * Limits for the zoom controls, as multiples of the picture's own size.
 */
const MIN_ZOOM = 0.05;
const MAX_ZOOM = 8;
/**
 * The height in page pixels that the lowest cited line should get.
 */
const READABLE_LINE_PX = 18;

interface ImageDocumentViewerProps extends Rendering {
  filePath: string;
  /** What to say of the picture; its file's name when there is nothing else. */
  alt?: string;
  citation?: CitationTarget;
  /**
   * Called without an error once the picture has loaded, or with one if it couldn't be fetched or
   * displayed.
   */
  onContentSettled?(error?: Error): void;
}

/** Shows a picture, whole or enlarged to what is cited in it. */
export function ImageDocumentViewer({
  filePath,
  alt = baseName(filePath),
  citation,
  onContentSettled,
  ...rendering
}: ImageDocumentViewerProps) {
  const { t } = useTranslation('viewers');
  const { source, error, fail } = usePicture(rendering);
  const [image, setImage] = useState<HTMLImageElement>();
  // No search starts before the picture has loaded, since the image is undefined until then.
  const { regions, isRecognized } = useCitedRegions(image, citation);
  const scrollerRef = useRef<HTMLDivElement>(null);
  /** 1 is a pixel of the picture on one of the page; without it, the whole picture is on view. */
  const [zoom, setZoom] = useState<number>();

  // While the whole picture is on view, its zoom follows from the layout: 2400 pixels shown 600
  // wide are 0.25. Before it has loaded, 1 stands in.
  const shownZoom = () => zoom ?? (image ? image.clientWidth / image.naturalWidth : 1);
  // Brings a value from the controls into range, so 10 becomes 8.
  const zoomTo = (next: number) => setZoom(Math.min(MAX_ZOOM, Math.max(MIN_ZOOM, next)));

  // The error goes first, because an image that loaded earlier may still be in state when an error
  // arises.
  useEffect(() => {
    if (error) onContentSettled?.(error);
    else if (image) onContentSettled?.();
  }, [error, image, onContentSettled]);

  useEffect(() => {
    const scroller = scrollerRef.current;
    if (!scroller || !image) return;
    // The first turn of the wheel starts from the fitted size, so the picture doesn't jump to its
    // actual size. Reading the zoom in the updater spares attaching the listener again after each
    // change.
    return listenToWheelZoom(scroller, (factor) =>
      setZoom((current) => (current ?? image.clientWidth / image.naturalWidth) * factor),
    );
  }, [image]);

  // Both an absent and an empty list leave the zoom as the user has it.
  useLayoutEffect(() => {
    const scroller = scrollerRef.current;
    if (!scroller || !image || !regions?.length) return;
    setZoom(readableZoom(scroller, image, regions));
    // Measured on each call, since the new zoom takes effect only with the next render. A picture
    // at 50 and 1000 high, with the passage at 0.5 and the scroller at 40, gives 510.
    const distance = () => {
      const { top, height } = image.getBoundingClientRect();
      return top + topOf(regions) * height - scroller.getBoundingClientRect().top;
    };
    return revealPassage({ scroller, distance }, true);
  }, [image, regions]);

  if (error) return <p className={styles.failed}>{t('imageLoadFailed')}</p>;
  return (
    <div className={styles.viewer}>
      {isRecognized && !regions && <PictureBeingRead />}
      {citation && image && regions?.length === 0 && <CitationNotFoundNotice />}
      <div className={styles.body}>
        <div
          ref={scrollerRef}
          className={styles.scroller}
          onPointerDown={({ currentTarget, nativeEvent }) => dragToPan(currentTarget, nativeEvent)}
        >
          {source ? (
            <figure
              className={styles.picture}
              data-whole={zoom === undefined}
              style={zoom && image ? { width: image.naturalWidth * zoom } : undefined}
            >
              {regions && (
                <PassageMarks regions={regions} title={isRecognized ? t('ocrRegionHighlight') : undefined} />
              )}
              <img
                src={source}
                alt={alt}
                draggable={false}
                onLoad={({ currentTarget }) => setImage(currentTarget)}
                onError={() => fail(new Error('이미지를 표시하지 못했습니다.'))}
              />
              {regions && <MarginBookmark regions={regions} number={citation?.number} />}
            </figure>
          ) : (
            <Pending />
          )}
        </div>
        {image && (
          <ZoomControls
            zoom={shownZoom()}
            onZoom={zoomTo}
            resetLabel={t('imageActualSize')}
            hint={t('imageZoomHint')}
          >
            <ToolButton
              label={zoom === undefined ? t('imageFitActive') : t('imageFitHint')}
              icon={<Maximize size={16} />}
              aria-pressed={zoom === undefined}
              onClick={() => setZoom(zoom === undefined ? shownZoom() : undefined)}
            />
          </ZoomControls>
        )}
      </div>
    </div>
  );
}

/** The cited lines are as high as those of other texts, where they fit into the pane. */
function readableZoom(scroller: HTMLElement, image: HTMLImageElement, regions: readonly Region[]): number {
  // The lowest region decides. At 0.01 of a picture 3000 high it has 30 pixels, which asks for a
  // zoom of 18 / 30 = 0.6.
  const lineHeight = Math.min(...regions.map(({ height }) => height)) * image.naturalHeight;
  // The right edge of the widest reach has to fit, counted from the picture's left side. At 0.8 of
  // a width of 2000 that is 1600, so a pane of 800 allows 0.5.
  const end = Math.max(...regions.map(({ x, width }) => x + width)) * image.naturalWidth;
  // The smallest of the three wins, here 0.5. The 1 keeps tiny print from being enlarged beyond
  // the picture's own pixels.
  const readable = Math.min(1, READABLE_LINE_PX / lineHeight, scroller.clientWidth / end);
  // The picture at least fills the pane's width, here 800 / 2000 = 0.4, so 0.5 stays. A picture
  // only 400 wide gets 2, as this lower bound outweighs the limit of 1.
  return Math.max(scroller.clientWidth / image.naturalWidth, readable);
}
