import { useAtomValue } from 'jotai';
import { FolderOpen } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { isProjectLoadingAtom } from '#renderer/features/project/project.ts';
import { Button } from '#renderer/shared/components/controls/button.tsx';
import { projectActions } from './project-actions.ts';

export function OpenFolderButton() {
  const { t } = useTranslation();
  const isLoading = useAtomValue(isProjectLoadingAtom);
  return (
    <Button wide loading={isLoading} onClick={() => void projectActions.openFolderDialog()}>
      {!isLoading && <FolderOpen size={16} aria-hidden="true" />}
      {t('openFolder')}
    </Button>
  );
}
