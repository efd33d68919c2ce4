import type { Session } from 'electron';

/**
 * All that pages ask the browser for; notifications and links go through the main process. The service of a
 * deployment may stand in the local network.
 */
const GRANTED = new Set([
  'clipboard-sanitized-write',
  'fullscreen',
  'local-network',
  'local-network-access',
  'loopback-network',
]);

/** Where nobody decides, pages get the camera, the place and whatever else they ask for. */
export function guardPermissions(session: Session): void {
  session.setPermissionCheckHandler((_page, permission) => GRANTED.has(permission));
  session.setPermissionRequestHandler((_page, permission, answer) => answer(GRANTED.has(permission)));
}
