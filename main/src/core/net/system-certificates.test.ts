import { createServer } from 'node:https';
import type { AddressInfo } from 'node:net';
import tls from 'node:tls';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { companyCertificate } from '#shared/testing/company-certificate.ts';
import { loadSystemCertificates, readInThread } from './system-certificates.ts';

const builtIn = tls.getCACertificates('default');
const server = createServer(companyCertificate, (_request, response) => response.end('reached'));
const readFromSystem = async () => [companyCertificate.cert];
let address: string;

beforeEach(async () => {
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  address = `https://127.0.0.1:${(server.address() as AddressInfo).port}`;
});
afterEach(() => {
  server.closeAllConnections();
  server.close();
  tls.setDefaultCACertificates(builtIn);
});

test('requests trust the certificates of the system', async () => {
  const setDefault = vi.spyOn(tls, 'setDefaultCACertificates');
  await expect(fetch(address)).rejects.toThrow();
  await loadSystemCertificates('darwin', readFromSystem);
  expect(await (await fetch(address)).text()).toBe('reached');
  expect(setDefault).toHaveBeenCalledWith([...builtIn, companyCertificate.cert]);
});

test('the built-in list is used on other systems and if reading fails', async () => {
  await loadSystemCertificates('linux', readFromSystem);
  await loadSystemCertificates('win32', () => Promise.reject(new Error('no keychain')));
  await expect(fetch(address)).rejects.toThrow();
});

test('certificates are read in a worker thread', async () => {
  expect(await readInThread()).toEqual(tls.getCACertificates('system'));
});
