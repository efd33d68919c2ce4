import type { BuildSettings } from '#shared/settings/build-settings.ts';

/** One spelling for each host: DNS ignores case and a dot at the end. */
export function normalizeHost(host: string): string {
  return host.toLowerCase().replace(/\.$/, '');
}

/** An entry that begins with a dot stands for all hosts below that domain, but not for the domain itself. */
export function matchesHost(entry: string, host: string): boolean {
  return entry.startsWith('.') ? host.endsWith(entry) : host === entry;
}

/** The hosts that the user opens by approving what the agent wants to do. */
export function egressHostsForApproval(
  { codeSearchHost }: Pick<BuildSettings, 'codeSearchHost'>,
  action: string,
  resources: readonly string[],
): string[] {
  if (action === 'websearch') return [codeSearchHost];
  if (action !== 'webfetch') return [];
  return [...new Set(resources.flatMap(hostsOfPage))];
}

/** Many sites redirect between their name with and without "www.". */
function hostsOfPage(address: string): string[] {
  const url = URL.parse(address);
  if (!url || !/^https?:$/.test(url.protocol)) return [];
  const host = normalizeHost(url.hostname);
  // Machines of the local network, and addresses in place of names.
  if (!host.includes('.') || /^[\d.]+$/.test(host) || host.includes(':')) return [];
  return [host, host.startsWith('www.') ? host.slice('www.'.length) : `www.${host}`];
}
