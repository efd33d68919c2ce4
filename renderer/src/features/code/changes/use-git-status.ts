import { useCallback, useEffect, useRef, useState } from 'react';
import type { GitStatus } from '#shared/ipc/namespaces/code.ts';

/** Reads the git status of the folder, and again when `refreshKey` changes. If that fails, the last status is kept. */
export function useGitStatus(projectPath: string, refreshKey: string) {
  const [status, setStatus] = useState<GitStatus>();
  const [error, setError] = useState<string>();
  const latestCall = useRef(0);

  const refresh = useCallback(async () => {
    latestCall.current++;
    const call = latestCall.current;
    const answer = await window.torvan.code.gitStatus(projectPath);
    // Ignores the answer to an earlier call that arrives later.
    if (call !== latestCall.current) return;
    if (answer.ok) setStatus(answer.data);
    setError(answer.ok ? undefined : answer.error);
  }, [projectPath]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: reads the status again when the key changes.
  useEffect(() => void refresh(), [refresh, refreshKey]);
  return { status, error, refresh };
}
