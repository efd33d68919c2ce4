import { useTranslation } from 'react-i18next';
import { Checkbox } from '#renderer/shared/components/controls/checkbox.tsx';
import { shortenHomePath } from '#renderer/shared/paths.ts';
import styles from './project-row-item.module.css';
import type { disabledReason, ProjectRow } from './project-rows.ts';

interface ProjectRowItemProps {
  row: ProjectRow;
  homePath: string;
  isSelected: boolean;
  reason: ReturnType<typeof disabledReason>;
  onToggle: () => void;
  onOpen: () => void;
}

/** Ticks a project; a double click opens it. */
export function ProjectRowItem({ row, homePath, isSelected, reason, onToggle, onOpen }: ProjectRowItemProps) {
  const { t } = useTranslation('project');
  const [firstSource, ...others] = row.integrated?.sources ?? [];
  const path = shortenHomePath(firstSource?.path ?? row.path, homePath);
  return (
    <li title={reason ? t(`integrated.${reason}`) : row.path} onDoubleClick={reason ? undefined : onOpen}>
      <Checkbox
        className={styles.row}
        checked={isSelected}
        disabled={reason !== undefined}
        onChange={onToggle}
      >
        <span className={styles.name}>
          <strong>{row.name}</strong>
          {row.integrated && <em>{t('integrated.integratedBadge')}</em>}
          {row.isCurrent && <em>{t('integrated.currentBadge')}</em>}
        </span>
        <small>
          {others.length > 0 ? t('integrated.sourceSummary', { path, count: others.length }) : path}
        </small>
      </Checkbox>
    </li>
  );
}
