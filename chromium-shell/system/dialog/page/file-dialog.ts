import type { DialogAnswer } from '../dialog-question.ts';
import { askBriefly } from './brief-question.ts';
import { element } from './element.ts';
import { FolderView } from './folder-view.ts';
import type { FolderEntry, Problem, Start } from './messages.ts';
import type { Texts } from './texts.ts';

/** Selects files or a folder, or the location and name of a new file. */
export function showFileDialog(
  { question, places, content, fileName }: Start,
  texts: Texts,
  answer: (answer: DialogAnswer) => void,
): void {
  const { filters = [], properties = [], buttonLabel } = question;
  const isSaving = question.kind === 'save';
  const takesFolders = !isSaving && properties.includes('openDirectory');
  let showsHidden = properties.includes('showHiddenFiles');

  const button = (textContent: string, onclick: () => void) =>
    element('button', { type: 'button', textContent, onclick });
  const name = element('input', { value: fileName, spellcheck: false });
  const type = element('select', { ariaLabel: texts.fileType });
  type.append(...filters.map((filter) => element('option', {}, filter.name)));
  const status = element('output');
  const accept = button(buttonLabel || (isSaving ? texts.save : texts.open), () => void confirm());
  accept.className = 'default';
  const view = new FolderView({
    texts,
    takesSeveral: !isSaving && properties.includes('multiSelections'),
    takesFolders,
    isOffered,
    onChange,
    onChoice: () => void confirm(),
  });

  function isOffered({ name, isFolder }: FolderEntry): boolean {
    if (name.startsWith('.') && !showsHidden) return false;
    const extensions = filters[type.selectedIndex]?.extensions ?? ['*'];
    return isFolder || extensions.some((extension) => extension === '*' || hasExtension(name, extension));
  }

  /** The selected paths. */
  function chosen(): string[] {
    const written = name.value.trim();
    if (isSaving && written.startsWith('/')) return [written];
    if (isSaving) return written ? [`${view.folder.replace(/\/$/, '')}/${written}`] : [];
    const paths = view.selected.map(({ path }) => path);
    return takesFolders && paths.length === 0 ? [view.folder] : paths;
  }

  function onChange(problem?: Problem['problem']): void {
    const [selected] = view.selected;
    if (isSaving && selected && !selected.isFolder) name.value = selected.name;
    for (const place of navigation) place.ariaCurrent = String(place.value === view.folder);
    showChoice();
    if (problem) status.textContent = texts[problem];
  }

  function showChoice(): void {
    const paths = chosen();
    accept.disabled = paths.length === 0;
    status.textContent = paths.length === 1 ? (paths[0] ?? '') : '';
  }

  async function confirm(): Promise<void> {
    const folder = view.selected.find(({ isFolder }) => isFolder);
    if (folder && !takesFolders) {
      await view.open(folder.path);
      return;
    }
    if (isSaving && !(await openWrittenFolder())) return;
    const paths = chosen();
    const isTaken = isSaving && paths.some((path) => view.has(path));
    const replacing = { text: texts.replaceQuestion, confirm: texts.replace };
    if (isTaken && (await askBriefly(replacing, texts)) === undefined) return;
    if (paths.length > 0) answer({ paths });
  }

  /** A path in place of a name leads to its folder first: only then is it known whether the file exists. */
  async function openWrittenFolder(): Promise<boolean> {
    const [, folder, rest = ''] = /^(.*\/)(.*)$/.exec(name.value.trim()) ?? [];
    if (!folder) return true;
    const isOpen = await view.open(folder);
    if (isOpen) name.value = rest;
    return isOpen;
  }

  async function createFolder(): Promise<void> {
    const naming = { text: texts.newFolderName, confirm: texts.create, value: texts.newFolder };
    const folderName = await askBriefly(naming, texts);
    if (folderName) await view.createFolder(folderName);
    view.focus();
  }

  const navigation = places.map((place) => {
    const link = button(texts[place.name], () => void view.open(place.path).then(() => view.focus()));
    link.value = place.path;
    return link;
  });
  const parent = button('↑', () => view.openParent());
  parent.title = texts.parent;
  parent.ariaLabel = texts.parent;
  const top = element(
    'header',
    {},
    parent,
    view.path,
    button(texts.newFolder, () => void createFolder()),
  );
  const main = element('main', { className: 'files' });
  main.append(element('nav', { ariaLabel: texts.places }, ...navigation), top, view.element);
  if (isSaving) main.append(element('label', {}, texts.fileName, name));
  const footer = element('footer', {}, status);
  if (filters.length > 0 && !takesFolders) footer.append(type);
  footer.append(
    button(texts.cancel, () => answer({})),
    accept,
  );
  document.body.append(main, footer);

  type.onchange = () => view.draw();
  name.oninput = showChoice;
  name.onkeydown = (event) => {
    if (event.key !== 'Enter' || event.isComposing) return;
    // Otherwise the same key press would also answer the next question.
    event.preventDefault();
    void confirm();
  };
  addEventListener('keydown', (event) => {
    if (event.altKey && event.key === 'ArrowUp') view.openParent();
    else if (event.ctrlKey && event.key === 'h') {
      showsHidden = !showsHidden;
      view.draw();
    } else return;
    event.preventDefault();
  });

  view.show(content);
  if (isSaving) selectWithoutExtension(name);
  else view.focus();
}

function hasExtension(fileName: string, extension: string): boolean {
  return fileName.toLowerCase().endsWith(`.${extension.toLowerCase()}`);
}

function selectWithoutExtension(input: HTMLInputElement): void {
  const end = input.value.lastIndexOf('.');
  input.focus();
  input.setSelectionRange(0, end > 0 ? end : input.value.length);
}
