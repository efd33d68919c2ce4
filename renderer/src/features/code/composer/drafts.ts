/** What was typed about a folder and not sent yet. It belongs to the window. */
const keyOf = (folder: string) => `torvan.code.draft:${folder}`;

export function draftOf(folder: string): string {
  return sessionStorage.getItem(keyOf(folder)) ?? '';
}

export function keepDraft(folder: string, text: string): void {
  try {
    if (text === '') sessionStorage.removeItem(keyOf(folder));
    else sessionStorage.setItem(keyOf(folder), text);
  } catch {
    // Too long to be kept. It is still in the field.
  }
}
