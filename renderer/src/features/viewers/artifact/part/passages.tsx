import { type ReactNode, useState } from 'react';
import { PreviewContent } from '../preview-content.tsx';
import type { ArtifactFile } from './attach-file.ts';
import { PassageBar } from './passage-bar.tsx';

interface PassagesProps {
  file: ArtifactFile;
  /** The slide on view, in a presentation. */
  slide?: number;
  /** Stands between the bar and the text. */
  line?: ReactNode;
  children: ReactNode;
}

/** A created file whose text can be chosen for a change. */
export function Passages({ file, slide, line, children }: PassagesProps) {
  const [content, setContent] = useState<HTMLElement | null>(null);
  return (
    <>
      <PassageBar file={file} content={content} slide={slide} />
      {line}
      <PreviewContent ref={setContent}>{children}</PreviewContent>
    </>
  );
}
