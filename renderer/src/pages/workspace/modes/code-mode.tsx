import { Suspense } from 'react';
import { ErrorBoundary } from '#renderer/shared/components/feedback/error-boundary.tsx';
import { loadLater } from '#renderer/shared/load-later.tsx';

const CodeWorkspace = loadLater(() =>
  import('./code/code-workspace.tsx').then((module) => module.CodeWorkspace),
);

/** Comes with its first use: most people never open it. */
export function CodeMode() {
  return (
    <ErrorBoundary name="code-workspace">
      <Suspense>
        <CodeWorkspace />
      </Suspense>
    </ErrorBoundary>
  );
}
