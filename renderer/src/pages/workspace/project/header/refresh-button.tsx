import { useAtomValue } from 'jotai';
import { RefreshCw } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { isLocalSyncingAtom } from '#renderer/features/project/documents.ts';
import { IconButton } from '#renderer/shared/components/controls/icon-button.tsx';
import { forceRefreshDocuments, refreshDocuments } from '../refresh-documents.ts';
import { useLongPress } from './use-long-press.ts';

/** Looks through the folder for changes; held down, it has every file read and sent anew. */
export function RefreshButton() {
  const { t } = useTranslation();
  const press = useLongPress({ onPress: () => refreshDocuments(), onLongPress: forceRefreshDocuments });
  if (useAtomValue(isLocalSyncingAtom)) return null;
  return <IconButton label={t('refresh')} icon={<RefreshCw size={16} />} {...press} />;
}
