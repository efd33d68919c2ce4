import { type ReactNode, useEffect, useLayoutEffect, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { Failure } from '#renderer/shared/components/feedback/failure.tsx';
import { keepLocally, readLocally } from '#renderer/shared/storage/keep-locally.ts';
import { withinTimeLimit } from '#shared/async/within-time-limit.ts';
import { EmptyPane } from './empty-pane.tsx';

const ANSWER_WITHIN_MS = 2_000;

/** By document: ends the note that it is being opened. */
const openings = new Map<string, () => void>();

/** Notes that a document is being opened, where the next page finds it if this one dies of it. */
function beginOpening(document: string): void {
  const key = keyOf(document);
  const { promise: isEnded, resolve: end } = Promise.withResolvers<void>();
  keepLocally(key, '');
  // Tells other windows that this page lives. The system lets go of it with the page.
  void navigator.locks?.request(key, { mode: 'shared' }, () => isEnded);
  openings.set(document, () => {
    localStorage.removeItem(key);
    openings.delete(document);
    end();
  });
}

/** The document is shown, or has failed without doing harm. */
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
 * Keeps a document from opening by itself that took its page down the last time. The page comes back with the same
 * tabs, and would go down with them again and again.
 */
export function CrashGuard({ document, children }: CrashGuardProps) {
  const { t } = useTranslation('viewers');
  const [isSafe, setIsSafe] = useState(() => (readLocally(keyOf(document)) === null ? true : undefined));

  useEffect(() => {
    if (isSafe === undefined) void hasEndedPage(document).then((hasEnded) => setIsSafe(!hasEnded));
  }, [document, isSafe]);

  // Before the document can say that it is shown.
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
