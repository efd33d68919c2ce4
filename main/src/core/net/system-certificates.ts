import { once } from 'node:events';
import tls from 'node:tls';
import { Worker } from 'node:worker_threads';
import { areaLog } from '#shared/log/area-log.ts';

const log = areaLog('SYSTEM_CERTS');

const systemNames: Partial<Record<NodeJS.Platform, string>> = { win32: 'Windows', darwin: 'macOS' };

/**
 * Adds the certificates of the operating system to the trusted ones of this process. Company proxies that
 * inspect TLS traffic install their root certificate there only.
 */
export async function loadSystemCertificates(
  platform = process.platform,
  read = readInThread,
): Promise<void> {
  const systemName = systemNames[platform];
  if (!systemName) return;
  try {
    const certificates = await read();
    log.info(`${systemName} 시스템 인증서 ${certificates.length}개 로드됨`);
    tls.setDefaultCACertificates([...tls.getCACertificates('default'), ...certificates]);
  } catch (error) {
    log.error('시스템 인증서 로드 실패', error);
  }
}

/** Reading some keychains takes ten seconds, so it happens in a worker thread. */
export async function readInThread(): Promise<string[]> {
  const thread = new Worker(new URL('./system-certificates-worker.ts', import.meta.url));
  thread.unref();
  const [certificates] = await once(thread, 'message');
  return certificates;
}
