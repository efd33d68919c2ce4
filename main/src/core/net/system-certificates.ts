import tls from 'node:tls';

const systemNames: Partial<Record<NodeJS.Platform, string>> = { win32: 'Windows', darwin: 'macOS' };

/**
 * Makes every request of the process trust what the operating system trusts. Company networks that look
 * into their traffic install their root certificate there, and only there.
 */
export function loadSystemCertificates(platform = process.platform): void {
  const systemName = systemNames[platform];
  if (!systemName) return;
  try {
    const certificates = tls.getCACertificates('system');
    console.log(`[SYSTEM_CERTS] ${systemName} 시스템 인증서 ${certificates.length}개 로드됨`);
    tls.setDefaultCACertificates([...tls.getCACertificates('default'), ...certificates]);
  } catch (error) {
    console.error('[SYSTEM_CERTS] 시스템 인증서 로드 실패', error);
  }
}
