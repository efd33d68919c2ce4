import type { Session } from 'electron';

/** One report on its way to where a deployment collects them. */
export interface ErrorReport {
  message?: string;
  exceptions?: readonly { value?: string }[];
  /** Reports with the same one are shown as one problem. */
  fingerprint?: readonly string[];
}

export interface ErrorReporterOptions {
  endpoint: string;
  enabled: boolean;
  /** There is none before the application is ready. */
  getSession: () => Session;
  /** Every console line of these levels becomes a report. */
  consoleLevels: readonly 'error'[];
  /** How deep attached data is kept. */
  normalizeDepth: number;
  ignoredErrorNames: readonly string[];
  /** Gives the report as it may be sent, or nothing when it must not be. */
  beforeSend: (report: ErrorReport) => ErrorReport | undefined;
}

export interface ReportDetails {
  level: 'warning' | 'error';
  tags?: Record<string, string>;
  extra?: object;
}

/** Tells the makers of errors on users' machines. */
export interface ErrorReporter {
  start(options: ErrorReporterOptions): void;
  sendMessage(message: string, details: ReportDetails): void;
  setUser(user: { id: number; email: string; username: string }): void;
}

/** For deployments that collect no reports. */
export const silentErrorReporter: ErrorReporter = {
  start() {},
  sendMessage() {},
  setUser() {},
};
