import type { ModelSettings } from '../../../settings/model-settings.ts';

const MAX_WAIT_MS = 5000;

/** What a server tells of itself at an address; nothing where it doesn't know that one. */
export async function askServer(
  { url, key }: ModelSettings,
  path: string,
  signal: AbortSignal,
): Promise<unknown> {
  const headers = key ? { authorization: `Bearer ${key}` } : undefined;
  const inTime = AbortSignal.any([signal, AbortSignal.timeout(MAX_WAIT_MS)]);
  try {
    return await (await fetch(new URL(path, url), { headers, signal: inTime })).json();
  } catch {
    signal.throwIfAborted();
    return undefined;
  }
}
