import { useAtomValue } from 'jotai';
import { useTranslation } from 'react-i18next';
import { describeSources } from '#renderer/features/project/integrated-projects.ts';
import { currentIntegratedProjectAtom } from '#renderer/features/project/project.ts';
import { Tooltip } from '#renderer/shared/components/popover/tooltip.tsx';
import styles from './integrated-source-summary.module.css';

/** Of how many folders the open project is made, and of which. */
export function IntegratedSourceSummary() {
  const { t } = useTranslation('project');
  const project = useAtomValue(currentIntegratedProjectAtom);
  if (!project) return null;
  return (
    <Tooltip content={describeSources(project)}>
      {/* biome-ignore lint/a11y/noNoninteractiveTabindex: the folders must be had without a pointer, too. */}
      <span tabIndex={0} className={styles.summary}>
        {t('integrated.linkedSummary', { count: project.sources.length })}
      </span>
    </Tooltip>
  );
}
