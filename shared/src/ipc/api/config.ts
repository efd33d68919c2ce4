export interface ConfigChange {
  key: string;
  /** Null after a delete. */
  value: unknown;
}

export interface ConfigMethods {
  get(key: string): unknown;
  set(key: string, value: unknown): void;
}

export interface ConfigEvents {
  changed: [change: ConfigChange];
}
