/*
 * Counts the seconds since it was mounted and stays invisible for the first 15.
 */
import { useEffect, useState } from 'react';
import { useTranslation } from 'react-i18next';

const SLOW_AFTER_SECONDS = 15;

/** Explains a wait that has become long. */
export function ScopeSelectionSlowLoadingNotice() {
  const { t } = useTranslation();
  const [seconds, setSeconds] = useState(0);
  useEffect(() => {
    const startedAt = performance.now();
    // Measured from the start instead of adding one per tick, so that delayed ticks do not make
    // the number fall behind.
    const count = () => setSeconds(Math.floor((performance.now() - startedAt) / 1000));
    const timer = setInterval(count, 1000);
    return () => clearInterval(timer);
  }, []);
  if (seconds < SLOW_AFTER_SECONDS) return null;
  return <p role="status">{t('scopeGroup.selectionDialog.slowLoadingNotice', { seconds })}</p>;
}
