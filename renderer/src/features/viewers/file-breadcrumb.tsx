import { useAtomValue } from 'jotai';
import { ChevronRight } from 'lucide-react';
import { Fragment, type ReactNode, type Ref } from 'react';
import type { Panel } from '#renderer/features/panels/panels.ts';
import { projectNameAtom, projectPathAtom } from '#renderer/features/project/project.ts';
import { pathSegments, toProjectRelativePath } from '#renderer/shared/paths.ts';
import styles from './file-breadcrumb.module.css';

interface FileBreadcrumbProps {
  activePanel: Panel<'file'>;
  endRef?: Ref<HTMLDivElement>;
}

/** Where a file of the project lies in it. */
export function usePathNames(path: string): string[] {
  const projectPath = useAtomValue(projectPathAtom);
  const projectName = useAtomValue(projectNameAtom);
  const segments = pathSegments(toProjectRelativePath(path, projectPath));
  return [projectName, ...segments.map(({ name }) => name)].filter((name) => name !== null);
}

/** Where an open file lies in its project. */
export function FileBreadcrumb({ activePanel, endRef }: FileBreadcrumbProps) {
  const names = usePathNames(activePanel.filePath);
  return (
    <PathLine names={names}>
      <div ref={endRef} />
    </PathLine>
  );
}

/** The line above a document, with what belongs to the whole of it at the end. */
export function PathLine({ names, children }: { names: readonly string[]; children?: ReactNode }) {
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
      {children}
    </div>
  );
}
