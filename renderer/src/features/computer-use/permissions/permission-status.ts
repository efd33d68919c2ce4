import { useCallback, useEffect, useState } from 'react';
import { isDone } from '#renderer/shared/errors/ipc-failure.ts';
import type { PermissionKind, PermissionStatus } from '#shared/computer-use/apps.ts';

/** Checks again whenever the window gets the focus, since the user may come from the system's settings. */
export function usePermissionStatus() {
  const [status, setStatus] = useState<PermissionStatus | null>(null);

  const refresh = useCallback(async () => {
    const answer = await window.torvan.computerUse.permissionStatus();
    if (!answer.ok) return null;
    setStatus(answer.data);
    return answer.data;
  }, []);

  useEffect(() => {
    const look = () => void refresh();
    look();
    window.addEventListener('focus', look);
    return () => window.removeEventListener('focus', look);
  }, [refresh]);

  return { status, refresh };
}

export function hasAllPermissions(status: PermissionStatus | null): boolean {
  return status?.accessibility === true && status.screen;
}

/** Whether computer control would work if the user granted the permissions in the system's settings. */
export function needsMacPermissions(status: PermissionStatus | null): boolean {
  return status?.platform === 'mac' && status.osSupported && !hasAllPermissions(status);
}

export async function openPermissionSettings(kind: PermissionKind): Promise<void> {
  isDone(await window.torvan.computerUse.openPermissionSettings(kind));
}
