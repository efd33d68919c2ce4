const FALLBACK = 'Asia/Seoul';

/** The name of the machine's time zone, as in "Europe/London". */
export function localTimeZone(): string {
  try {
    return new Intl.DateTimeFormat().resolvedOptions().timeZone || FALLBACK;
  } catch {
    return FALLBACK;
  }
}
