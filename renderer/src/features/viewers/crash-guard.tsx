import { type ReactNode, useEffect, useLayoutEffect, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { Failure } from '#renderer/shared/components/feedback/failure.tsx';
import { keepLocally, readLocally } from '#renderer/shared/storage/keep-locally.ts';
import { withinTimeLimit } from '#shared/async/within-time-limit.ts';
import { EmptyPane } from './empty-pane.tsx';

const ANSWER_WITHIN_MS = 2_000;

/** Functions that remove the note of a document, by document. */
const openings = new Map<string, () => void>();

/** Stores that a document is being opened. If the page crashes, the next one finds the note. */
function beginOpening(document: string): void {
  const key = keyOf(document);
  const { promise: isEnded, resolve: end } = Promise.withResolvers<void>();
  keepLocally(key, '');
  // A lock shows other windows that this page is alive. The browser releases it if the page crashes.
  void navigator.locks?.request(key, { mode: 'shared' }, () => isEnded);
  openings.set(document, () => {
    localStorage.removeItem(key);
    openings.delete(document);
    end();
  });
}

/** To be called once the document is shown, or has failed without a crash. */
export function endOpening(document: string): void {
  openings.get(document)?.();
}

addEventListener('pagehide', () => {
  for (const end of openings.values()) end();
});

async function hasEndedPage(document: string): Promise<boolean> {
  try {
    const { held = [] } = await withinTimeLimit(navigator.locks.query(), ANSWER_WITHIN_MS);
    return !held.some(({ name }) => name === keyOf(document));
  } catch {
    // Unknown: assume a crash, and let the user decide whether to open the document.
    return true;
  }
}

function keyOf(document: string): string {
  return `torvan.opening:${document}`;
}

interface CrashGuardProps {
  /** Its content and place. */
  document: string;
  children: ReactNode;
}

/**
 * Asks before opening a document that crashed the page the last time. The page restores its
 * tabs after a crash, and would otherwise crash again.
 */
export function CrashGuard({ document, children }: CrashGuardProps) {
  const { t } = useTranslation('viewers');
  const [isSafe, setIsSafe] = useState(() => (readLocally(keyOf(document)) === null ? true : undefined));

  useEffect(() => {
    if (isSafe === undefined) void hasEndedPage(document).then((hasEnded) => setIsSafe(!hasEnded));
  }, [document, isSafe]);

  // A layout effect, so that it runs before the document reports that it is shown.
  useLayoutEffect(() => {
    if (!isSafe) return;
    beginOpening(document);
    return () => endOpening(document);
  }, [document, isSafe]);

  if (isSafe) return children;
  if (isSafe === undefined) return <EmptyPane isLoading />;
  return (
    <Failure
      title={t('documentEndedPage')}
      description={t('documentEndedPageHelp')}
      action={t('openAnyway')}
      onRetry={() => setIsSafe(true)}
    />
  );
}
