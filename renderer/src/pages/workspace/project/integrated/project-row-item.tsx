/*
 * Draws one project of the list as a checkbox with name, badges and location. It keeps no state:
 * ticks and reasons are worked out by the panel and come in as props.
 */
import { useTranslation } from 'react-i18next';
import { describeLocation } from '#renderer/features/project/integrated-projects.ts';
import { Checkbox } from '#renderer/shared/components/controls/checkbox.tsx';
import styles from './project-row-item.module.css';
import type { disabledReason, ProjectRow } from './project-rows.ts';

interface ProjectRowItemProps {
  row: ProjectRow;
  homePath: string;
  isSelected: boolean;
  /**
   * Undefined means usable. A reason disables the checkbox, turns off the double click and
   * replaces the path in the title.
   */
  reason: ReturnType<typeof disabledReason>;
  onToggle: () => void;
  /**
   * The panel empties the selection on opening, so ticks made by the clicks of a double click do
   * not linger.
   */
  onOpen: () => void;
}

/** Ticks a project; a double click opens it. */
export function ProjectRowItem({ row, homePath, isSelected, reason, onToggle, onOpen }: ProjectRowItemProps) {
  const { t } = useTranslation('project');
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
        <small>{describeLocation(row.path, row.integrated, homePath)}</small>
      </Checkbox>
    </li>
  );
}
