import type { ReactNode } from 'react';

/** A scene of 320 by 180 in the colours of the application, without a word. */
function Scene({ children }: { children: ReactNode }) {
  return (
    <svg viewBox="0 0 320 180" width="100%" height="100%" fill="none" aria-hidden="true">
      {children}
    </svg>
  );
}

interface LinesProps {
  x: number;
  y: number;
  widths: readonly number[];
}

/** Lines of a text. */
function Lines({ x, y, widths }: LinesProps) {
  return widths.map((width, index) => (
    <rect
      // biome-ignore lint/suspicious/noArrayIndexKey: a line is nothing but its place.
      key={index}
      x={x}
      y={y + index * 12}
      width={width}
      height="4"
      rx="2"
      fill="var(--color-control-border)"
    />
  ));
}

/** The answer on the right, its passage on the left, both with the same mark. */
export function CitedPassagePicture() {
  return (
    <Scene>
      <rect x="40" y="20" width="130" height="150" rx="4" fill="var(--color-surface)" />
      <Lines x={60} y={38} widths={[90, 84, 60]} />
      <rect x="56" y="76" width="98" height="26" rx="2" fill="var(--color-passage)" />
      <Lines x={60} y={81} widths={[90, 72, 0, 88, 90, 50]} />
      <path d="M40 76h12v16l-6-4-6 4z" fill="var(--color-accent)" />
      <Lines x={194} y={62} widths={[86, 78, 40]} />
      <rect x="240" y="82" width="12" height="10" rx="2" fill="var(--color-accent)" />
    </Scene>
  );
}

/** What lies in a folder of the computer comes to the application. */
export function ConnectedFolderPicture() {
  return <FolderPicture arrows="M148 88h28m-7-6 7 6-7 6" />;
}

/** The folder of the computer and what the application knows of it are the same. */
export function SyncedFolderPicture() {
  return <FolderPicture arrows="M148 82h28m-7-6 7 6-7 6m7 12h-28m7-6-7 6 7 6" />;
}

/** The arrows stand between a folder and its documents. */
function FolderPicture({ arrows }: { arrows: string }) {
  const files = ['word', 'pdf', 'spreadsheet', 'presentation'];
  return (
    <Scene>
      <path
        d="M56 62h26l8 9h36a5 5 0 0 1 5 5v38a5 5 0 0 1-5 5H56a5 5 0 0 1-5-5V67a5 5 0 0 1 5-5Z"
        stroke="var(--color-file-folder)"
        strokeWidth="2.5"
      />
      <path
        d={arrows}
        stroke="var(--color-accent)"
        strokeWidth="2.5"
        strokeLinecap="round"
        strokeLinejoin="round"
      />
      {files.map((kind, index) => (
        <rect
          key={kind}
          x="198"
          y={52 + index * 20}
          width="11"
          height="13"
          rx="2"
          fill={`var(--color-file-${kind})`}
        />
      ))}
      {files.map((kind, index) => (
        <Lines key={kind} x={216} y={57 + index * 20} widths={[58 - (index % 2) * 14]} />
      ))}
    </Scene>
  );
}

/** A question that names its document. */
export function TaggedQuestionPicture() {
  return (
    <Scene>
      <rect
        x="50"
        y="52"
        width="220"
        height="76"
        rx="8"
        fill="var(--color-surface)"
        stroke="var(--color-focus)"
      />
      <rect x="64" y="66" width="78" height="18" rx="4" fill="var(--color-accent-soft)" />
      <path
        d="M79.5 75a3.5 3.5 0 1 1-7 0 3.5 3.5 0 0 1 7 0Zm0-3.500v4.500a2 2 0 0 0 4 0V75a7.500 7.500 0 1 0-3 6"
        stroke="var(--color-accent-text)"
        strokeWidth="1.4"
        strokeLinecap="round"
      />
      <rect x="92" y="73" width="42" height="4" rx="2" fill="var(--color-accent-text)" />
      <Lines x={150} y={73} widths={[96]} />
      <Lines x={64} y={96} widths={[70]} />
      <circle cx="252" cy="112" r="9" fill="var(--color-accent)" />
      <path
        d="M252 116v-8m-3.500 3.500 3.500-3.500 3.500 3.500"
        stroke="var(--color-on-accent)"
        strokeWidth="1.600"
      />
    </Scene>
  );
}
