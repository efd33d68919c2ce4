import { useAtomValue } from 'jotai';
import { useTranslation } from 'react-i18next';
import { fileManagerDisplayName } from '#renderer/features/document-sync/tree/file-manager-display-name.ts';
import { filesPathAtom } from '#renderer/features/project/project.ts';
import { Menu, type MenuProps } from '#renderer/shared/components/menu/menu.tsx';
import { copyStringWithFeedback } from '#renderer/shared/copy-string-with-feedback.ts';
import { projectActions } from '../project-actions.ts';

/** What the header offers for the open folder on a secondary click. */
export function FolderMenu(menu: Omit<MenuProps, 'items'>) {
  const { t, i18n } = useTranslation('file');
  const path = useAtomValue(filesPathAtom) ?? '';
  return (
    <Menu
      {...menu}
      items={[
        {
          type: 'item',
          key: 'open',
          label: t('openInFinder', { manager: fileManagerDisplayName(i18n.language) }),
          onSelect: () => void projectActions.openCurrentProjectFolder(),
        },
        {
          type: 'item',
          key: 'copy',
          label: t('copyPath'),
          onSelect: () => void copyStringWithFeedback(path),
        },
      ]}
    />
  );
}
