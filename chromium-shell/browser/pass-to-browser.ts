import { once } from 'node:events';
import { readlinkSync } from 'node:fs';
import { connect } from 'node:net';
import { join } from 'node:path';

/**
 * Passes the arguments of a launch to the browser that already uses the profile, as Chromium itself does on Linux. A
 * real launch would also kill a browser that doesn't answer within 20 seconds, as happens on a busy machine. Answers
 * false where no browser can be reached.
 */
export async function passToBrowser(profileFolder: string, args: readonly string[]): Promise<boolean> {
  try {
    // Not by the link itself, whose path may be too long for a socket.
    const socket = connect(readlinkSync(join(profileFolder, 'SingletonSocket')));
    await once(socket, 'connect');
    // The browser may end before it has answered.
    socket.on('error', () => {}).resume();
    socket.end(['START', process.cwd(), 'chromium', ...args].join('\0'));
    return true;
  } catch {
    return false;
  }
}
