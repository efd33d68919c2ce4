import { useAtomValue } from 'jotai';
import { ChevronRight } from 'lucide-react';
import { Fragment, type Ref } from 'react';
import type { Panel } from '#renderer/features/panels/panels.ts';
import { projectNameAtom, projectPathAtom } from '#renderer/features/project/project.ts';
import { pathSegments, toProjectRelativePath } from '#renderer/shared/paths.ts';
import styles from './file-breadcrumb.module.css';

interface FileBreadcrumbProps {
  activePanel: Panel<'file'>;
  endRef?: Ref<HTMLDivElement>;
}

/** Where an open file lies in its project. */
export function FileBreadcrumb({ activePanel, endRef }: FileBreadcrumbProps) {
  const projectPath = useAtomValue(projectPathAtom);
  const projectName = useAtomValue(projectNameAtom);
  const segments = pathSegments(toProjectRelativePath(activePanel.filePath, projectPath));
  const names = [projectName, ...segments.map(({ name }) => name)].filter((name) => name !== null);
  return (
    <div className={styles.line}>
      <div className={styles.path} data-ui="file-breadcrumb.path">
        {names.map((name, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: folders may share their names
          <Fragment key={index}>
            {index > 0 && <ChevronRight size={12} aria-hidden="true" />}
            <span>{name}</span>
          </Fragment>
        ))}
      </div>
      <div ref={endRef} />
    </div>
  );
}
