interface ReportDetails {
  level: 'warning' | 'error';
  extra?: object;
}

/** Tells the makers of errors on users' machines. */
export interface ErrorReporter {
  sendMessage(message: string, details: ReportDetails): void;
  setUser(user: { id: number; email: string; username: string }): void;
  /** Waits until everything is sent, or for a moment. */
  flush(): Promise<void>;
}

/** For deployments that collect no reports. */
export const silentErrorReporter: ErrorReporter = {
  sendMessage() {},
  setUser() {},
  async flush() {},
};
