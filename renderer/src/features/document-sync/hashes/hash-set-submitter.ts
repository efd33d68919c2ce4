export interface ActiveHashSet {
  projectId: number;
  /** One for each file, so that equal files are in it as often as they are. */
  hashes: readonly string[];
  /** Equal for equal sets. */
  key: string;
}

interface SubmitterOptions {
  /** Fails when the service has not taken the set. */
  send(set: ActiveHashSet): Promise<unknown>;
  accepted(set: ActiveHashSet): void;
}

const FIRST_DELAY_MS = 1000;
const LONGEST_DELAY_MS = 30_000;

/** Tells the service which contents a folder holds now: one set at a time, the newest, until it is taken. */
export function createActiveHashSubmitter({ send, accepted }: SubmitterOptions) {
  let current: ActiveHashSet | undefined;
  let taken: ActiveHashSet | undefined;
  let isSending = false;
  let delay = FIRST_DELAY_MS;
  let retry: ReturnType<typeof setTimeout> | undefined;

  const change = (next: ActiveHashSet | undefined) => {
    current = next;
    delay = FIRST_DELAY_MS;
    clearTimeout(retry);
    retry = undefined;
  };

  const attempt = async (): Promise<void> => {
    const set = current;
    if (isSending || retry !== undefined || !set || set === taken) return;
    isSending = true;
    const isTaken = await send(set).then(
      () => true,
      () => false,
    );
    isSending = false;
    if (set !== current) return attempt();
    if (isTaken) {
      taken = set;
      delay = FIRST_DELAY_MS;
      accepted(set);
      return;
    }
    retry = setTimeout(() => {
      retry = undefined;
      void attempt();
    }, delay);
    delay = Math.min(2 * delay, LONGEST_DELAY_MS);
  };

  return {
    submit(set: ActiveHashSet): void {
      if (current?.projectId !== set.projectId || current.key !== set.key) change(set);
      void attempt();
    },
    /** The set is out of date, and is to be sent again even if it turns out the same. */
    invalidate(): void {
      change(undefined);
      taken = undefined;
    },
  };
}
