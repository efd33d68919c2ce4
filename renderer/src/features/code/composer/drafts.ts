/** What was typed about each folder and not sent yet. It belongs to the window. */
const drafts = new Map<string, string>();

/** Folders whose draft has yet to be stored. */
const unstored = new Set<string>();

const keyOf = (folder: string) => `torvan.code.draft:${folder}`;

export function draftOf(folder: string): string {
  return drafts.get(folder) ?? '';
}

/** What was typed before the page was loaded again. */
export async function restoreDraft(folder: string): Promise<string> {
  const sealed = sessionStorage.getItem(keyOf(folder));
  if (sealed !== null && !drafts.has(folder)) {
    const text = await window.torvan.auth.unsealText(sealed);
    if (text.ok && text.data !== null && !drafts.has(folder)) drafts.set(folder, text.data);
  }
  return draftOf(folder);
}

export function keepDraft(folder: string, text: string): void {
  drafts.set(folder, text);
  if (unstored.has(folder)) return;
  unstored.add(folder);
  void store(folder);
}

/** Encrypted, because the browser writes it to the disk. */
async function store(folder: string): Promise<void> {
  let text: string;
  do {
    text = draftOf(folder);
    if (text === '') sessionStorage.removeItem(keyOf(folder));
    else await storeSealed(folder, text);
  } while (text !== draftOf(folder));
  unstored.delete(folder);
}

async function storeSealed(folder: string, text: string): Promise<void> {
  const sealed = await window.torvan.auth.sealText(text);
  try {
    if (sealed.ok) sessionStorage.setItem(keyOf(folder), sealed.data);
  } catch {
    // Too long to be kept. It is still in the field.
  }
}
