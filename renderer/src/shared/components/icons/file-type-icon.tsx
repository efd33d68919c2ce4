import type { FileGroup } from './file-group.ts';
import { ImageFileIcon } from './image-file-icon.tsx';

/** A sheet in the colour of its kind, with a sign that also tells the kinds apart without colour. */
export function FileTypeIcon({ group }: { group: FileGroup }) {
  const color = `var(--color-file-${group === 'other' ? 'text' : group})`;
  if (group === 'image') {
    return (
      <span style={{ color, display: 'inline-flex' }}>
        <ImageFileIcon />
      </span>
    );
  }
  return (
    <svg width="16" height="16" viewBox="0 0 16 16" fill="none" aria-hidden="true">
      <path d="M4 1h5.5L14 5.5V13a2 2 0 0 1-2 2H4a2 2 0 0 1-2-2V3a2 2 0 0 1 2-2Z" fill={color} />
      <path
        d={signs[group]}
        stroke="var(--color-surface)"
        strokeWidth="1.4"
        strokeLinecap="round"
        strokeLinejoin="round"
      />
    </svg>
  );
}

const signs: Record<Exclude<FileGroup, 'image'>, string> = {
  pdf: 'M6 12V6.5h2.3a1.6 1.6 0 0 1 0 3.3H6',
  hwp: 'M5.7 6.5V12M10.3 6.5V12M5.7 9.2h4.6',
  word: 'm4.8 6.8 1.4 5L8 7.5l1.8 4.3 1.4-5',
  spreadsheet: 'M5 7h6v4.8H5zM8 7v4.8M5 9.4h6',
  presentation: 'M5.2 12V9.5M8 12V6.5M10.8 12V8.3',
  text: 'M5 7h6M5 9.5h6M5 12h3.5',
  web: 'M6.3 7.2 4.7 9.4l1.6 2.2M9.7 7.2l1.6 2.2-1.6 2.2',
  other: '',
};
