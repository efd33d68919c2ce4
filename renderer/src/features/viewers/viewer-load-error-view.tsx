import { useTranslation } from 'react-i18next';
import { Failure } from '#renderer/shared/components/feedback/failure.tsx';

interface ViewerLoadErrorViewProps {
  onRetry(): void;
  retrying: boolean;
}

/** Shown if the service has no address for the document. */
export function ViewerLoadErrorView({ onRetry, retrying }: ViewerLoadErrorViewProps) {
  const { t } = useTranslation('viewers');
  return (
    <Failure
      title={t('fileLoadFailed')}
      description={t('renderingUrlLoadFailed')}
      onRetry={onRetry}
      retrying={retrying}
    />
  );
}
