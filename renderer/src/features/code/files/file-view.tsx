import { useEffect, useLayoutEffect, useRef, useState } from 'react';
import { withUnseen } from '#renderer/shared/with-unseen.ts';
import styles from './file-view.module.css';
import type { FilePlace } from './folder-link.ts';

/** Lines that are laid out together, or not at all while they are out of sight. */
const BLOCK = 200;

interface FileViewProps {
  projectPath: string;
  place: FilePlace;
  /** The file is read again when this changes. */
  reloadKey: number;
}

/** A file as it stands in the folder, with the line that a link has named. */
export function FileView({ projectPath, place, reloadKey }: FileViewProps) {
  const [file, setFile] = useState<{ lines: readonly string[]; error?: string }>();
  const namedRef = useRef<HTMLDivElement>(null);

  // biome-ignore lint/correctness/useExhaustiveDependencies: the agent may have changed the file.
  useEffect(() => {
    let isWanted = true;
    void window.torvan.code.readFile(projectPath, place.path).then((answer) => {
      if (!isWanted) return;
      setFile(answer.ok ? { lines: linesOf(answer.data) } : { lines: [], error: answer.error });
    });
    return () => {
      isWanted = false;
    };
  }, [projectPath, place.path, reloadKey]);

  const isRead = file !== undefined;
  // biome-ignore lint/correctness/useExhaustiveDependencies: each click on a link leads to its line.
  useLayoutEffect(() => void namedRef.current?.scrollIntoView({ block: 'center' }), [place, isRead]);

  if (!file) return null;
  if (file.error !== undefined) return <p className={styles.error}>{file.error}</p>;
  const blocks = Array.from({ length: Math.ceil(file.lines.length / BLOCK) }, (_, index) => index * BLOCK);
  return (
    // biome-ignore lint/a11y/noNoninteractiveTabindex: it has to be scrolled.
    <div data-ui="code.file" tabIndex={0} className={styles.file}>
      {blocks.map((first) => (
        <div key={first} className={styles.block}>
          {file.lines.slice(first, first + BLOCK).map((text, offset) => {
            const number = first + offset + 1;
            const isNamed = number === place.line;
            return (
              <div
                key={number}
                ref={isNamed ? namedRef : undefined}
                aria-current={isNamed || undefined}
                className={styles.line}
              >
                <i>{number}</i>
                <span>{withUnseen(text)}</span>
              </div>
            );
          })}
        </div>
      ))}
    </div>
  );
}

function linesOf(text: string): readonly string[] {
  return text
    .replace(/^\uFEFF/, '')
    .replace(/\r?\n$/, '')
    .split(/\r?\n/);
}
