import type { ReactNode } from 'react';
import { useTranslation } from 'react-i18next';
import { ErrorBoundary } from '#renderer/shared/components/feedback/error-boundary.tsx';
import { Failure } from '#renderer/shared/components/feedback/failure.tsx';
import { areaLog } from '#shared/log/area-log.ts';

const log = areaLog('ViewerErrorBoundary');

interface ViewerErrorBoundaryProps {
  onError?(error: Error): void;
  children: ReactNode;
}

/** Keeps the workspace running when a viewer fails. */
export function ViewerErrorBoundary({ onError, children }: ViewerErrorBoundaryProps) {
  return (
    <ErrorBoundary
      name="ViewerErrorBoundary"
      onError={(error, componentStack) => {
        log.error('뷰어 렌더링 에러:', error, componentStack);
        onError?.(error instanceof Error ? error : new Error(String(error)));
      }}
      fallback={(retry) => <ViewerErrorView onRetry={retry} />}
    >
      {children}
    </ErrorBoundary>
  );
}

export function ViewerErrorView({ onRetry }: { onRetry(): void }) {
  const { t } = useTranslation('viewers');
  return <Failure title={t('displayFailed')} description={t('displayFailedHelp')} onRetry={onRetry} />;
}
