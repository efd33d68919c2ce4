import type { BuildSettings } from '#shared/settings/build-settings.ts';

/** Writes a host in lower case without a dot at the end, neither of which matters to DNS. */
export function normalizeHost(host: string): string {
  return host.toLowerCase().replace(/\.$/, '');
}

/** An entry that begins with a dot matches all hosts below that domain, but not the domain itself. */
export function matchesHost(entry: string, host: string): boolean {
  return entry.startsWith('.') ? host.endsWith(entry) : host === entry;
}

/** The hosts that an approval of this action allows. */
export function egressHostsForApproval(
  { codeSearchHost }: Pick<BuildSettings, 'codeSearchHost'>,
  action: string,
  resources: readonly string[],
): string[] {
  if (action === 'websearch') return [codeSearchHost];
  if (action !== 'webfetch') return [];
  return [...new Set(resources.flatMap(hostsOfPage))];
}

/** With and without "www.", because many sites redirect from one to the other. */
function hostsOfPage(address: string): string[] {
  const url = URL.parse(address);
  if (!url || !/^https?:$/.test(url.protocol)) return [];
  const host = normalizeHost(url.hostname);
  // Excludes machines in the local network, and IP addresses.
  if (!host.includes('.') || /^[\d.]+$/.test(host) || host.includes(':')) return [];
  return [host, host.startsWith('www.') ? host.slice('www.'.length) : `www.${host}`];
}
