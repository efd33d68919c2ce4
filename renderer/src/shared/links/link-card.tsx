import { useQuery } from '@tanstack/react-query';
import { useLayoutEffect, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { OgMetadata } from '#shared/ipc/namespaces/link-metadata.ts';
import { queryClient } from '../account/query-client.tsx';
import { Button } from '../components/controls/button.tsx';
import { dataOf } from '../errors/ipc-failure.ts';
import styles from './link-card.module.css';

/** Where a link leads, and on request what the page there is called. */
export function LinkCard({ address }: { address: string }) {
  return (
    <div className={styles.card}>
      <LinkPreview address={address} />
      <p className={styles.address}>{address}</p>
    </div>
  );
}

/**
 * Asks the page only once somebody wants it to: the address may carry away what an agent has read, or tell its author
 * who reads the text.
 */
export function LinkPreview({ address }: { address: string }) {
  const { t } = useTranslation('common', { keyPrefix: 'linkPreview' });
  const [wantedBy, setWantedBy] = useState<'key' | 'pointer' | null>(null);
  const { data, isFetching, isFetched } = useQuery(
    {
      queryKey: ['link-preview', address],
      queryFn: async () => dataOf(await window.torvan.ogMetadata.fetchOgMetadata(address)),
      enabled: wantedBy !== null,
      retry: false,
      staleTime: Number.POSITIVE_INFINITY,
    },
    // Cards lie above the page, outside of its provider.
    queryClient,
  );
  if (isFetched) return <PageFacts page={data} takesFocus={wantedBy === 'key'} />;
  return (
    <Button
      size="small"
      loading={isFetching}
      onClick={({ detail }) => setWantedBy(detail === 0 ? 'key' : 'pointer')}
    >
      {t('show')}
    </Button>
  );
}

interface PageFactsProps {
  page: OgMetadata | null | undefined;
  /** Whoever pressed the button by key goes on where it stood. */
  takesFocus: boolean;
}

function PageFacts({ page, takesFocus }: PageFactsProps) {
  const { t } = useTranslation('common', { keyPrefix: 'linkPreview' });
  const ref = useRef<HTMLParagraphElement>(null);
  useLayoutEffect(() => {
    if (takesFocus) ref.current?.focus({ preventScroll: true });
  }, [takesFocus]);
  const { title, publisher } = page ?? {};
  return (
    <p ref={ref} tabIndex={-1} role="status" className={styles.preview}>
      {title && <strong>{title}</strong>}
      {publisher && <span>{publisher}</span>}
      {!title && !publisher && t('none')}
    </p>
  );
}

/** Other links, such as those to a mailbox, have no page to preview. */
export function hasPreview(address: string): boolean {
  return /^https?:/i.test(address);
}
