/** Opens or closes all folders of the file tree. */
export const TOGGLE_COLLAPSE_EVENT = 'file-tree:toggle-collapse';

/** Shows a folder in the file tree; the detail is its path. */
export const FOCUS_FOLDER_EVENT = 'file-tree:focus-folder';

export function toggleAllFolders(): void {
  window.dispatchEvent(new Event(TOGGLE_COLLAPSE_EVENT));
}

export function focusFolder(path: string): void {
  window.dispatchEvent(new CustomEvent(FOCUS_FOLDER_EVENT, { detail: path }));
}
