import type { ReactNode } from 'react';
import { useTranslation } from 'react-i18next';
import { ErrorBoundary } from '#renderer/shared/components/feedback/error-boundary.tsx';
import { Failure } from '#renderer/shared/components/feedback/failure.tsx';
import { areaLog } from '#shared/log/area-log.ts';

const log = areaLog('CanvasErrorBoundary');

/** Stands in place of a canvas whose editor can't be drawn. Its text belongs to the canvas service and stays. */
export function CanvasErrorBoundary({ children }: { children: ReactNode }) {
  const { t } = useTranslation();
  return (
    <ErrorBoundary
      name="CanvasErrorBoundary"
      onError={(error, componentStack) => log.error('캔버스 에디터 렌더링 에러:', error, componentStack)}
      fallback={(retry) => (
        <Failure
          title={t('canvas.errorBoundaryTitle')}
          description={t('canvas.errorBoundaryDescription')}
          onRetry={retry}
        />
      )}
    >
      {children}
    </ErrorBoundary>
  );
}
