import type { DialogAnswer } from '../dialog-question.ts';
import { ask } from './ask.ts';
import { askBriefly } from './brief-question.ts';
import { element } from './element.ts';
import type { FolderContent, FolderEntry, Problem, Start } from './messages.ts';
import type { Texts } from './texts.ts';

/** Lets a person choose files or a folder, or a name for a new file. */
export function showFileDialog(
  { question, places, ...start }: Start,
  texts: Texts,
  answer: (answer: DialogAnswer) => void,
): void {
  const { filters = [], properties = [] } = question;
  const isSaving = question.kind === 'save';
  const picksFolder = !isSaving && properties.includes('openDirectory');
  let showsHidden = properties.includes('showHiddenFiles');
  let { content } = start;

  const path = element('input', { ariaLabel: texts.folder, spellcheck: false });
  const parent = element('button', {
    type: 'button',
    className: 'parent',
    title: texts.parent,
    ariaLabel: texts.parent,
  });
  const newFolder = element('button', { type: 'button', textContent: texts.newFolder });
  const list = element('select', {
    size: 2,
    multiple: properties.includes('multiSelections'),
    ariaLabel: texts.content,
  });
  const note = element('p', { className: 'note' });
  const fileName = element('input', { spellcheck: false, ariaLabel: texts.fileName });
  const fileType = element(
    'select',
    { ariaLabel: texts.fileType },
    ...filters.map(({ name }) => element('option', {}, name)),
  );
  const status = element('output');
  const cancel = element('button', { type: 'button', textContent: texts.cancel });
  const accept = element('button', { type: 'button', className: 'default' });
  accept.textContent = question.buttonLabel || (isSaving ? texts.save : texts.open);

  function selected(): FolderEntry[] {
    const paths = new Set(Array.from(list.selectedOptions, ({ value }) => value));
    return content.entries.filter((entry) => paths.has(entry.path));
  }

  /** What the button would answer. */
  function chosen(): string[] {
    const inFolder = (name: string) => `${content.folder.replace(/\/$/, '')}/${name}`;
    if (isSaving) return fileName.value.trim() ? [inFolder(fileName.value.trim())] : [];
    const paths = selected().map((entry) => entry.path);
    return picksFolder && paths.length === 0 ? [content.folder] : paths;
  }

  function showChoice(): void {
    const paths = chosen();
    status.textContent = paths.length === 1 ? (paths[0] ?? '') : '';
    accept.disabled = paths.length === 0;
  }

  function isOffered({ name, isFolder }: FolderEntry): boolean {
    if (name.startsWith('.') && !showsHidden) return false;
    const extensions = filters[fileType.selectedIndex]?.extensions ?? ['*'];
    const ending = name.slice(name.lastIndexOf('.') + 1).toLowerCase();
    return (
      isFolder || extensions.some((extension) => extension === '*' || extension.toLowerCase() === ending)
    );
  }

  function draw(selectedPath?: string): void {
    path.value = content.folder;
    const offered = content.entries.filter(isOffered);
    list.replaceChildren(
      ...offered.map((entry) =>
        element('option', {
          value: entry.path,
          textContent: entry.name,
          className: entry.isFolder ? 'folder' : 'file',
          disabled: picksFolder && !entry.isFolder,
          selected: entry.path === selectedPath,
        }),
      ),
    );
    list.selectedOptions[0]?.scrollIntoView({ block: 'nearest' });
    note.textContent = offered.length === 0 ? texts.empty : '';
    for (const place of document.querySelectorAll<HTMLButtonElement>('nav button'))
      place.ariaCurrent = String(place.value === content.folder);
    showChoice();
  }

  /** Stays where it is if there is nothing; answers whether it has arrived. */
  function take(found: FolderContent | Problem, selectedPath?: string): boolean {
    if ('problem' in found) {
      status.textContent = texts[found.problem];
      return false;
    }
    content = found;
    draw(found.file ?? selectedPath);
    return true;
  }

  async function go(to: string, selectedPath?: string): Promise<boolean> {
    return take(await ask('read', { folder: content.folder, path: to }), selectedPath);
  }

  async function confirm(): Promise<void> {
    const [folder] = selected().filter((entry) => entry.isFolder);
    if (folder && !picksFolder) {
      await go(folder.path);
      return;
    }
    const paths = chosen();
    if (paths.length === 0) return;
    if (isSaving && content.entries.some((entry) => entry.path === paths[0])) {
      const question = { text: texts.replaceQuestion, confirm: texts.replace };
      if ((await askBriefly(question, texts)) === undefined) return;
    }
    answer({ paths });
  }

  async function makeFolder(): Promise<void> {
    const question = { text: texts.newFolderName, confirm: texts.create, value: texts.newFolder };
    const name = await askBriefly(question, texts);
    if (name) take(await ask('createFolder', { folder: content.folder, name }));
    list.focus();
  }

  const goUp = () => void go('..', content.folder);

  function onListKey(event: KeyboardEvent): void {
    const [entry] = selected();
    if (event.key === 'Enter') void (entry?.isFolder ? go(entry.path) : confirm());
    else if (event.key === 'Backspace') goUp();
    else if (event.key === '/' || event.key === '~') {
      path.value = event.key;
      path.focus();
    } else return;
    event.preventDefault();
  }

  parent.onclick = goUp;
  newFolder.onclick = () => void makeFolder();
  list.onchange = () => {
    const [entry] = selected();
    if (isSaving && entry && !entry.isFolder) fileName.value = entry.name;
    showChoice();
  };
  list.onclick = ({ target }) => {
    // Beside the names: the open folder itself is meant.
    if (target !== list) return;
    list.selectedIndex = -1;
    showChoice();
  };
  list.ondblclick = () => {
    const [entry] = selected();
    if (entry) void (entry.isFolder ? go(entry.path) : confirm());
  };
  list.onkeydown = onListKey;
  path.onkeydown = ({ key, isComposing }) => {
    if (key !== 'Enter' || isComposing) return;
    if (path.value === content.folder) void confirm();
    else void go(path.value);
  };
  fileName.oninput = showChoice;
  fileName.onkeydown = ({ key, isComposing }) => {
    if (key === 'Enter' && !isComposing) void confirm();
  };
  fileType.onchange = () => draw();
  cancel.onclick = () => answer({});
  accept.onclick = () => void confirm();
  addEventListener('keydown', (event) => {
    if (event.altKey && event.key === 'ArrowUp') goUp();
    else if (event.ctrlKey && event.key === 'h') {
      showsHidden = !showsHidden;
      draw();
    } else return;
    event.preventDefault();
  });

  const navigation = places.map((place) =>
    element('button', {
      type: 'button',
      value: place.path,
      className: place.name,
      textContent: texts[place.name],
      onclick: () => void go(place.path).then(() => list.focus()),
    }),
  );
  const main = element('main', { className: 'files' });
  main.append(element('nav', { ariaLabel: texts.places }, ...navigation));
  main.append(
    element('header', {}, parent, path, newFolder),
    element('div', { className: 'content' }, list, note),
  );
  if (isSaving) main.append(element('label', { className: 'name' }, texts.fileName, fileName));
  const footer = element('footer', {}, status);
  if (filters.length > 0 && !picksFolder) footer.append(fileType);
  footer.append(cancel, accept);
  document.body.append(main, footer);

  take(start.content);
  if (!isSaving) {
    list.focus();
    return;
  }
  fileName.value = start.fileName;
  fileName.focus();
  const ending = start.fileName.lastIndexOf('.');
  fileName.setSelectionRange(0, ending > 0 ? ending : start.fileName.length);
  showChoice();
}
