import { useTranslation } from 'react-i18next';
import { ErrorCatcher, type ErrorCatcherProps } from '../../diagnostics/error-catcher.tsx';
import { Failure } from './failure.tsx';

type ErrorBoundaryProps = Omit<ErrorCatcherProps, 'fallback'> & Partial<Pick<ErrorCatcherProps, 'fallback'>>;

/** Says in place of a part that fails that it can't be shown, and offers to try again. */
export function ErrorBoundary({
  fallback = (retry) => <PartFailed retry={retry} />,
  ...props
}: ErrorBoundaryProps) {
  return <ErrorCatcher {...props} fallback={fallback} />;
}

function PartFailed({ retry }: { retry: () => void }) {
  const { t } = useTranslation('errors');
  return <Failure title={t('partFailed')} description={t('partFailedDescription')} onRetry={retry} />;
}
