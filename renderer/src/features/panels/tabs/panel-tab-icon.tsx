import { Calendar, Columns2, Globe, NotebookPen } from 'lucide-react';
import { fileGroupOf } from '#renderer/shared/components/icons/file-group.ts';
import { FileTypeIcon } from '#renderer/shared/components/icons/file-type-icon.tsx';
import type { Panel } from '../panels.ts';

export function PanelTabIcon({ panel }: { panel: Panel }) {
  switch (panel.type) {
    case 'canvas':
      return <NotebookPen size={16} aria-hidden="true" />;
    case 'split-guide':
      return <Columns2 size={16} aria-hidden="true" />;
    case 'browser':
      return <Globe size={16} aria-hidden="true" />;
    case 'scheduled-jobs':
      return <Calendar size={16} aria-hidden="true" />;
    default:
      return <FileTypeIcon group={fileGroupOf(panel.label ?? '')} />;
  }
}
