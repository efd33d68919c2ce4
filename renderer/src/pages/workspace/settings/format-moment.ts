/** The local date and time; nothing for what is none. */
export function formatMoment(text: string | null, language: string): string | undefined {
  const moment = new Date(text ?? Number.NaN);
  if (Number.isNaN(moment.getTime())) return undefined;
  return moment.toLocaleString(language, { dateStyle: 'medium', timeStyle: 'short' });
}
