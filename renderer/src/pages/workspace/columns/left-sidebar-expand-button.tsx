/*
 * Renders an icon button that expands the left sidebar through the shared layout function, so it
 * needs no props or state of its own.
 */
import { PanelLeft } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { expandLeftSidebar } from '#renderer/features/layout/layout.ts';
import { IconButton } from '#renderer/shared/components/controls/icon-button.tsx';

export function LeftSidebarExpandButton() {
  const { t } = useTranslation();
  return (
    <IconButton
      label={t('columns.expandSidebar')}
      icon={<PanelLeft size={16} />}
      onClick={expandLeftSidebar}
    />
  );
}
