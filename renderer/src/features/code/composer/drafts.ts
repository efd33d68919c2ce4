/** The unsent text for each folder. Each window has its own. */
const drafts = new Map<string, string>();

/** Folders whose draft is being stored. */
const unstored = new Set<string>();

const keyOf = (folder: string) => `torvan.code.draft:${folder}`;

export function draftOf(folder: string): string {
  return drafts.get(folder) ?? '';
}

/** The draft of a folder, also from before the page was reloaded. */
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

/** Stores the latest draft. It is encrypted, because the browser writes `sessionStorage` to the disk. */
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
    // The text is too long to be stored. It is still in the field.
  }
}
