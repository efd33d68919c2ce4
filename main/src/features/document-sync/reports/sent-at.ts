import type { ConfigService } from '../../../core/config/config-service.ts';
import type { SentAt } from './failure-reporter.ts';

const SENT_AT_CONFIG_KEY = 'document-sync.failure-report.sent-at';

/** Keeps over restarts when failures were told. */
export const failureReportSentAt = {
  load(configService: Pick<ConfigService, 'get'>): SentAt {
    try {
      const stored = configService.get(SENT_AT_CONFIG_KEY);
      if (typeof stored !== 'object' || stored === null || Array.isArray(stored)) return new Map();
      return new Map(Object.entries(stored).filter(([, sentAt]) => Number.isFinite(sentAt)));
    } catch {
      return new Map();
    }
  },

  save(configService: Pick<ConfigService, 'set'>, sentAt: SentAt): void {
    configService.set(SENT_AT_CONFIG_KEY, Object.fromEntries(sentAt));
  },
};
