import type { ConfigService } from '../../../core/config/config-service.ts';
import type { SentAt } from './failure-reporter.ts';

const KEY = 'document-sync.failure-report.sent-at';

/** Keeps over restarts when failures were told. */
export const failureReportSentAt = {
  load(configService: Pick<ConfigService, 'get'>): SentAt {
    try {
      const entries = Object.entries(configService.get(KEY));
      return new Map(entries.filter((entry): entry is [string, number] => Number.isFinite(entry[1])));
    } catch {
      return new Map();
    }
  },

  save(configService: Pick<ConfigService, 'set'>, sentAt: SentAt): void {
    configService.set(KEY, Object.fromEntries(sentAt));
  },
};
