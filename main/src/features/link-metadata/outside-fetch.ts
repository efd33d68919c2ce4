import dns from 'node:dns';
import { BlockList, isIP, type LookupFunction } from 'node:net';
import { networkInterfaces } from 'node:os';
import { ProxiedConnections, type ResolveProxy } from '../../core/net/proxied-connections.ts';
import { createProxiedFetch, type ProxiedFetch } from '../../core/net/proxied-fetch.ts';

/**
 * Reaches the public web alone: links in texts that others wrote must not make this machine ask itself or its
 * neighbours for something.
 */
export function createOutsideFetch(resolveProxy?: ResolveProxy): ProxiedFetch {
  // A name may lead elsewhere the next time it is looked up, so what counts is the address that is connected to.
  const connections = new ProxiedConnections(resolveProxy, { lookup: lookUpOutside });
  return createProxiedFetch(connections, assertOutside);
}

/** For what is not looked up here: numbers, and names that a proxy looks up. */
async function assertOutside(url: string): Promise<void> {
  const host = new URL(url).hostname.replace(/^\[|\]$/g, '');
  if (isIP(host)) return refuseInside([host]);
  const addresses = await new Promise<string[]>((resolve) =>
    // In some networks only the proxy knows the names of the web.
    dns.lookup(host, { all: true }, (error, found) =>
      resolve(error ? [] : found.map(({ address }) => address)),
    ),
  );
  refuseInside(addresses);
}

const lookUpOutside: LookupFunction = (host, options, answer) => {
  dns.lookup(host, { ...options, all: true }, (error, found = []) => {
    try {
      if (error) throw error;
      refuseInside(found.map(({ address }) => address));
      if (options.all) answer(null, found);
      else answer(null, found[0]?.address ?? '', found[0]?.family);
    } catch (reason) {
      answer(reason as Error, []);
    }
  });
};

function refuseInside(addresses: readonly string[]): void {
  const neighbours = neighbourhood();
  for (const address of addresses)
    if (!isOutside(address, neighbours)) throw new Error('The address is not on the public web');
}

function isOutside(address: string, neighbours: BlockList): boolean {
  const family = isIP(address) === 6 ? 'ipv6' : 'ipv4';
  if (neighbours.check(address, family)) return false;
  return family === 'ipv4' ? !reserved.check(address) : isPublicIpv6(address);
}

/** Everything but the public ranges of IPv4. */
const reserved = new BlockList();
for (const range of [
  ...['0.0.0.0/8', '10.0.0.0/8', '100.64.0.0/10', '127.0.0.0/8', '169.254.0.0/16', '172.16.0.0/12'],
  ...['192.0.0.0/24', '192.168.0.0/16', '198.18.0.0/15', '224.0.0.0/3'],
]) {
  const [network = '', bits] = range.split('/');
  reserved.addSubnet(network, Number(bits));
}

/** The public ones begin with 2 or 3. Of these some hold an address of IPv4 that could be any. */
const publicIpv6 = new BlockList();
publicIpv6.addSubnet('2000::', 3, 'ipv6');
const tunnels = new BlockList();
tunnels.addSubnet('2001::', 32, 'ipv6');
tunnels.addSubnet('2002::', 16, 'ipv6');

function isPublicIpv6(address: string): boolean {
  return publicIpv6.check(address, 'ipv6') && !tunnels.check(address, 'ipv6');
}

/** This machine and its network, whose addresses may be public ones. */
function neighbourhood(): BlockList {
  const list = new BlockList();
  for (const { cidr } of Object.values(networkInterfaces()).flatMap((addresses = []) => addresses)) {
    const [network = '', bits] = cidr?.split('/') ?? [];
    if (isIP(network)) list.addSubnet(network, Number(bits), isIP(network) === 6 ? 'ipv6' : 'ipv4');
  }
  return list;
}
