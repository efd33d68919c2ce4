import { ask } from './ask.ts';
import { element } from './element.ts';
import type { FolderContent, FolderEntry, Problem } from './messages.ts';
import type { Texts } from './texts.ts';

interface FolderViewOptions {
  texts: Texts;
  takesSeveral: boolean;
  /** Files are shown but can't be selected. */
  takesFolders: boolean;
  isOffered(entry: FolderEntry): boolean;
  /** Another folder was opened, or the selection has changed. */
  onChange(problem?: Problem['problem']): void;
  /** By double click or Enter on a file; folders are opened instead. */
  onChoice(): void;
}

/** Shows the content of a folder, and ways to open others. */
export class FolderView {
  readonly element: HTMLElement;
  readonly path: HTMLInputElement;
  readonly #list: HTMLSelectElement;
  readonly #note = element('p');
  readonly #options: FolderViewOptions;
  #content: FolderContent = { folder: '/', entries: [] };
  #opening: Promise<boolean> | undefined;

  constructor(options: FolderViewOptions) {
    const { texts, takesSeveral, onChange } = options;
    this.#options = options;
    this.#list = element('select', { size: 2, multiple: takesSeveral, ariaLabel: texts.content });
    this.element = element('div', { className: 'folder-view' }, this.#list, this.#note);
    this.path = element('input', { ariaLabel: texts.folder, spellcheck: false });
    this.#list.onchange = () => onChange();
    this.#list.onclick = ({ target }) => {
      // A click beside the names selects the folder itself.
      if (target !== this.#list) return;
      this.#list.selectedIndex = -1;
      onChange();
    };
    this.#list.ondblclick = ({ target }) => {
      if (target !== this.#list) this.#enter();
    };
    this.#list.onkeydown = (event) => this.#onKey(event);
    this.path.onkeydown = (event) => {
      if (event.key !== 'Enter' || event.isComposing) return;
      event.preventDefault();
      void this.#goToPath();
    };
  }

  get folder(): string {
    return this.#content.folder;
  }

  get selected(): FolderEntry[] {
    const paths = new Set(Array.from(this.#list.selectedOptions, ({ value }) => value));
    return this.#content.entries.filter(({ path }) => paths.has(path));
  }

  has(path: string): boolean {
    return this.#content.entries.some((entry) => entry.path === path);
  }

  focus(): void {
    this.#list.focus();
  }

  /** Keeps the current folder if the new one can't be read, and answers whether it could. */
  open(path: string, selectedPath?: string): Promise<boolean> {
    const reading = ask('read', { folder: this.folder, path });
    this.#opening = reading.then((found) => this.show(found, selectedPath));
    return this.#opening;
  }

  openParent(): void {
    void this.open('..', this.folder);
  }

  async createFolder(name: string): Promise<void> {
    this.show(await ask('createFolder', { folder: this.folder, name }));
  }

  show(found: FolderContent | Problem, selectedPath?: string): boolean {
    if ('problem' in found) {
      this.#options.onChange(found.problem);
      return false;
    }
    this.#content = found;
    this.draw(found.file ?? selectedPath);
    return true;
  }

  draw(selectedPath?: string): void {
    const { texts, takesFolders, isOffered, onChange } = this.#options;
    const offered = this.#content.entries.filter(isOffered);
    const lines = offered.map(({ name, path, isFolder }) =>
      element('option', {
        value: path,
        textContent: name,
        className: isFolder ? 'folder' : 'file',
        disabled: takesFolders && !isFolder,
        selected: path === selectedPath,
      }),
    );
    this.#list.replaceChildren(...lines);
    this.#list.selectedOptions[0]?.scrollIntoView({ block: 'nearest' });
    this.#note.textContent = lines.length === 0 ? texts.empty : '';
    this.path.value = this.folder;
    onChange();
  }

  /** A second Enter selects the folder, even if it is still loading. */
  async #goToPath(): Promise<void> {
    await this.#opening;
    if (this.path.value === this.folder) this.#options.onChoice();
    else await this.open(this.path.value);
  }

  #enter(): void {
    const [entry] = this.selected;
    if (entry?.isFolder) void this.open(entry.path);
    else this.#options.onChoice();
  }

  #onKey(event: KeyboardEvent): void {
    if (event.key === 'Enter') this.#enter();
    else if (event.key === 'Backspace') this.openParent();
    else if (event.key === '/' || event.key === '~') {
      this.path.value = event.key;
      this.path.focus();
    } else return;
    event.preventDefault();
  }
}
