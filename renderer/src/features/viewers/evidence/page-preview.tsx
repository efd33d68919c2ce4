import { useQuery } from '@tanstack/react-query';
import { Maximize, Minimize } from 'lucide-react';
import { type ReactNode, useEffect, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { rendererApiClient } from '#renderer/shared/account/api-client.ts';
import { hasFailed } from '#renderer/shared/account/query-client.tsx';
import { CompactSelect } from '#renderer/shared/components/controls/compact-select.tsx';
import { IconButton } from '#renderer/shared/components/controls/icon-button.tsx';
import { Pending } from '#renderer/shared/components/feedback/pending.tsx';
import type { PagePicture } from '#shared/service-api/evidence.ts';
import { MarginBookmark, PassageMarks } from '../passage/passage-marks.tsx';
import { useRevealedPassage } from '../text/use-revealed-passage.ts';
import styles from './page-preview.module.css';

interface PagePreviewProps {
  pages: readonly PagePicture[];
  /** The number on the bookmark. */
  number: string;
  /** Each new one leads to the passage. */
  click: string;
  /** Chooses between this and other views. */
  children: ReactNode;
}

/** The cited pages of a PDF as pictures, on which the passages are marked. */
export function PagePreview({ pages, number, click, children }: PagePreviewProps) {
  const { t } = useTranslation('chat', { keyPrefix: 'blockEvidence' });
  const [chosen, setChosen] = useState(0);
  const [isWhole, setIsWhole] = useState(false);
  const page = pages[chosen] ?? pages[0];
  const { url, isUnavailable } = usePagePicture(page?.image_url ?? '');
  const [drawn, setDrawn] = useState<string>();
  const scrollerRef = useRef<HTMLDivElement>(null);
  useRevealedPassage(scrollerRef, url !== undefined && drawn === url && !isWhole, [click, drawn]);
  if (!page) return null;
  const { page_number: pageNumber, regions } = page;
  return (
    <>
      <div className={styles.tools}>
        {children}
        {pages.length > 1 && (
          <CompactSelect
            ariaLabel={t('pageSelect')}
            options={pages.map((each, i) => ({
              value: `${i}`,
              label: t('physicalPage', { page: each.page_number }),
            }))}
            value={`${chosen}`}
            onChange={(value) => setChosen(Number(value))}
          />
        )}
        <span className={styles.push} />
        <IconButton
          label={isWhole ? t('pageEnlarge') : t('pageFit')}
          icon={isWhole ? <Maximize size={16} /> : <Minimize size={16} />}
          onClick={() => setIsWhole(!isWhole)}
        />
      </div>
      <div ref={scrollerRef} className={styles.desk} data-whole={isWhole}>
        {isUnavailable && <p>{t('pageUnavailable')}</p>}
        {!isUnavailable && !url && <Pending />}
        {url && (
          <figure>
            <PassageMarks regions={regions} />
            <img
              src={url}
              alt={t('pageImage', { page: pageNumber })}
              draggable={false}
              onLoad={() => setDrawn(url)}
            />
            <MarginBookmark regions={regions} number={number} />
          </figure>
        )}
      </div>
      <p className={styles.note}>{t('pageNote')}</p>
    </>
  );
}

function usePagePicture(path: string) {
  const picture = useQuery({
    queryKey: ['evidence-page', path],
    queryFn: ({ signal }) => rendererApiClient.getBlob(path, { signal }),
    staleTime: Number.POSITIVE_INFINITY,
    retry: false,
  });
  const [url, setUrl] = useState<string>();
  useEffect(() => {
    if (!picture.data) return;
    const made = URL.createObjectURL(picture.data);
    setUrl(made);
    return () => {
      setUrl(undefined);
      URL.revokeObjectURL(made);
    };
  }, [picture.data]);
  return { url, isUnavailable: hasFailed(picture) };
}
