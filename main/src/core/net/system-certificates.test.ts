import { createServer } from 'node:https';
import type { AddressInfo } from 'node:net';
import tls from 'node:tls';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { loadSystemCertificates } from './system-certificates.ts';
import { companyCertificate } from './testing/company-certificate.ts';

const builtIn = tls.getCACertificates('default');
const server = createServer(companyCertificate, (_request, response) => response.end('reached'));
let address: string;

beforeEach(async () => {
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  address = `https://127.0.0.1:${(server.address() as AddressInfo).port}`;
  vi.spyOn(console, 'log').mockImplementation(() => {});
  vi.spyOn(console, 'error').mockImplementation(() => {});
  vi.spyOn(tls, 'getCACertificates').mockImplementation((type) =>
    type === 'system' ? [companyCertificate.cert] : builtIn,
  );
});
afterEach(() => {
  server.closeAllConnections();
  server.close();
  tls.setDefaultCACertificates(builtIn);
});

test('requests trust what the system trusts', async () => {
  const setDefault = vi.spyOn(tls, 'setDefaultCACertificates');
  await expect(fetch(address)).rejects.toThrow();
  loadSystemCertificates('darwin');
  expect(await (await fetch(address)).text()).toBe('reached');
  expect(setDefault).toHaveBeenCalledWith([...builtIn, companyCertificate.cert]);
});

test('elsewhere, and where the system cannot be read, the built-in list stays', async () => {
  loadSystemCertificates('linux');
  vi.mocked(tls.getCACertificates).mockImplementation(() => {
    throw new Error('no keychain');
  });
  loadSystemCertificates('win32');
  await expect(fetch(address)).rejects.toThrow();
});
