import type { WebContents } from 'electron';

/** Calls `leave` for Escape followed by Tab. A web page may keep all other keys, and whoever has no mouse in it. */
export function listenToLeavingKeys(
  guest: WebContents,
  isAgentActing: () => boolean,
  leave: () => void,
): void {
  let isAfterEscape = false;
  guest.on('before-input-event', (event, { type, key }) => {
    if (type !== 'keyDown' || key === 'Shift') return;
    const isLeaving = isAfterEscape && key === 'Tab' && !isAgentActing();
    isAfterEscape = key === 'Escape' && !isAgentActing();
    if (!isLeaving) return;
    event.preventDefault();
    leave();
  });
}
