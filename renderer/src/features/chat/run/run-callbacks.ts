type RunCallback = (conversationId?: string) => void;

export interface RunCallbacks {
  onStreamRequest: RunCallback;
  onStreamStart: RunCallback;
  onStreamComplete: RunCallback;
  onStreamError: RunCallback;
}

let registered: RunCallbacks | undefined;

/** Registers the view that follows the runs. There is only one at a time. */
export function registerCallbacks(callbacks: RunCallbacks): void {
  registered = callbacks;
}

export function unregisterCallbacks(): void {
  registered = undefined;
}

export function tell(event: keyof RunCallbacks, conversationId: string): void {
  registered?.[event](conversationId);
}
