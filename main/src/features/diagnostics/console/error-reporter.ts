interface ReportDetails {
  level: 'warning' | 'error';
  extra?: object;
}

/** Reports errors on users' machines to the developers. */
export interface ErrorReporter {
  sendMessage(message: string, details: ReportDetails): void;
  setUser(user: { id: number; email: string; username: string }): void;
  /** Resolves when all reports are sent, or after a short time limit. */
  flush(): Promise<void>;
}

/** For deployments without error reporting. */
export const silentErrorReporter: ErrorReporter = {
  sendMessage() {},
  setUser() {},
  async flush() {},
};
