import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';

interface Message {
  id?: number;
  params?: { targetInfo?: { targetId: string; url: string } };
  result?: { sessionId?: string; result?: { value?: unknown } };
}

/** The page itself tells when, since asking it again and again would slow it down and come late. */
const untilShown = (selector: string) => `new Promise((resolve) => {
  const look = () => document.querySelector(${JSON.stringify(selector)}) && resolve(Date.now());
  new MutationObserver(look).observe(document, { subtree: true, childList: true });
  look();
})`;

/**
 * When a page of the starting application first has an element. Asks DevTools for nothing else: what Playwright has every
 * page report makes the first drawing 50 ms later.
 */
export async function firstSightOf(
  selector: string,
  { page, userData }: { page: string; userData: string },
  signal: AbortSignal,
): Promise<number> {
  const devTools = await connect(join(userData, 'chromium-shell/profile/DevToolsActivePort'), signal);
  const { promise, resolve, reject } = Promise.withResolvers<number>();
  const send = (id: number, method: string, params: object, sessionId?: string) =>
    devTools.send(JSON.stringify({ id, method, params, sessionId }));
  let isFound = false;
  devTools.addEventListener('message', ({ data }) => {
    const { id, params, result }: Message = JSON.parse(data);
    const { targetId, url = '' } = params?.targetInfo ?? {};
    if (!isFound && url.includes(`/${page}.html`)) {
      isFound = true;
      send(2, 'Target.attachToTarget', { targetId, flatten: true });
    }
    const question = { expression: untilShown(selector), awaitPromise: true, returnByValue: true };
    if (id === 2) send(3, 'Runtime.evaluate', question, result?.sessionId);
    if (id === 3) resolve(Number(result?.result?.value));
  });
  devTools.addEventListener('close', () => reject(new Error('The application has ended early.')));
  signal.addEventListener('abort', () => reject(signal.reason));
  send(1, 'Target.setDiscoverTargets', { discover: true });
  try {
    return await promise;
  } finally {
    devTools.close();
  }
}

/** Until the browser has started, there may be the file of the one before it. */
async function connect(portFile: string, signal: AbortSignal): Promise<WebSocket> {
  for (;;) {
    try {
      const [port, path] = readFileSync(portFile, 'utf8').split('\n');
      const socket = new WebSocket(`ws://127.0.0.1:${port}${path}`);
      const isOpen = await new Promise<boolean>((resolve) => {
        socket.addEventListener('open', () => resolve(true));
        socket.addEventListener('close', () => resolve(false));
      });
      if (isOpen) return socket;
    } catch {
      // There is none yet.
    }
    await sleep(5, undefined, { signal });
  }
}
