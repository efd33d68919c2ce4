import type { joinWorlds } from './join-worlds.ts';
import type { webViewElements } from './web-view-elements.ts';

/** Runs in the page's context before its own scripts, and defines what the preload script exposes. */
export function pageWorld(join: typeof joinWorlds, webViews: typeof webViewElements | undefined): void {
  const connectWebViews = window === window.top ? webViews?.() : undefined;
  document.addEventListener(
    'join-worlds',
    (event) => {
      event.stopImmediatePropagation();
      const channel = (event as MouseEvent).relatedTarget as EventTarget;
      const { keep } = join(channel, 'page', 'preload');
      keep((name, value) => {
        Object.defineProperty(window, name as string, { value: freeze(value), enumerable: true });
      });
      if (connectWebViews) keep(connectWebViews as (...args: unknown[]) => unknown);
    },
    { once: true },
  );

  function freeze(value: unknown): unknown {
    if (value === null || typeof value !== 'object' || ArrayBuffer.isView(value)) return value;
    Object.values(value).forEach(freeze);
    return Object.freeze(value);
  }
}
