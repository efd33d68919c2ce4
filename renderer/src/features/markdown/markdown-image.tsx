import { ImageOff } from 'lucide-react';
import { type ComponentProps, useState } from 'react';
import type { ExtraProps } from 'react-markdown';
import styles from './markdown-image.module.css';

/** Pictures from elsewhere are not loaded, so that no document tells anybody that it is read. Their words remain. */
export function MarkdownImage({ node: _node, alt = '', ...rest }: ComponentProps<'img'> & ExtraProps) {
  const [isMissing, setIsMissing] = useState(false);
  if (!isMissing) return <img {...rest} alt={alt} onError={() => setIsMissing(true)} />;
  return (
    <span className={styles.missing}>
      <ImageOff size={14} aria-hidden="true" />
      {alt}
    </span>
  );
}
