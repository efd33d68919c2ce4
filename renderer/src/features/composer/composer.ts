import { atom } from 'jotai';
import { pageStore } from '#renderer/shared/page-store.ts';
import { baseName } from '#renderer/shared/paths.ts';

/** A file or folder that a question is about. */
export interface FileMeta {
  /** Relative to the project folder, with the platform's separator. */
  path: string;
  isFolder: boolean;
  /** Stays when the question was sent. */
  isPinned?: boolean;
}

/** What is typed, line by line: words, and tags among them. */
export type InputDocument = readonly (readonly (string | FileMeta)[])[];

export interface AttachedImage {
  id: string;
  previewUrl: string;
  status: 'uploading' | 'uploaded' | 'failed';
  /** The service's id of what was uploaded. */
  uploadId?: string;
}

/** The part of a canvas that a question is about. What else it holds is for the service. */
export interface CanvasContext {
  conversationId: string;
  title: string | null;
  selectedContent: string;
  [field: string]: unknown;
}

/** All that a question is made of. */
export interface ComposerContent {
  document: InputDocument;
  images: readonly AttachedImage[];
  canvasContext: CanvasContext | null;
}

export type ComposerKey = 'chatWindow' | 'home';

export type Composer = ReturnType<typeof createComposer>;

/** The question fields of the chat and of the home screen. They keep what is in them while they are not on view. */
export const composers: Readonly<Record<ComposerKey, Composer>> = {
  chatWindow: createComposer(),
  home: createComposer(),
};

function createComposer() {
  const documentAtom = atom(documentOf(''));
  const userInputAtom = atom((get) => textOf(get(documentAtom)));
  /** Tagged from elsewhere: the field takes them in where its caret stands. */
  const pendingTagsAtom = atom<readonly FileMeta[]>([]);
  const fileMetasAtom = atom((get) => [...tagsIn(get(documentAtom)), ...get(pendingTagsAtom)]);
  const attachedImagesAtom = atom<readonly AttachedImage[]>([]);
  const canvasContextAtom = atom<CanvasContext | null>(null);
  const comingContextsAtom = atom(0);
  const wishAtom = atom<'focus' | 'focusEnd' | 'fileTag' | null>(null);
  const { set, get } = pageStore;

  const composer = {
    documentAtom,
    userInputAtom,
    /** Changes with few keys, so that the field need not be drawn with each. */
    isEmptyAtom: atom((get) => get(userInputAtom).trim() === ''),
    pendingTagsAtom,
    fileMetasAtom,
    attachedImagesAtom,
    /** Something that belongs to the question is still on its way: it can't be sent yet. */
    isAttachingAtom: atom(
      (get) =>
        get(comingContextsAtom) > 0 || get(attachedImagesAtom).some(({ status }) => status === 'uploading'),
    ),
    canvasContextAtom,
    /** What the field is to do as soon as it is there: take the keyboard, or offer files to tag as well. */
    wishAtom,

    isEmpty: () => get(composer.isEmptyAtom),
    setDocument: (document: InputDocument) => set(documentAtom, document),

    append([first = [], ...lines]: InputDocument): void {
      set(documentAtom, (document) => [
        ...document.slice(0, -1),
        [...(document.at(-1) ?? []), ...first],
        ...lines,
      ]);
    },

    /** Gives those that were not tagged yet. */
    addFileMetas(metas: readonly FileMeta[]): FileMeta[] {
      const known = new Set(get(fileMetasAtom).map(({ path }) => path));
      const added = metas.filter(({ path }) => !known.has(path) && known.add(path));
      if (added.length > 0) set(pendingTagsAtom, (pending) => [...pending, ...added]);
      return added;
    },
    clearPendingTags: () => set(pendingTagsAtom, []),

    addAttachedImages: (images: readonly AttachedImage[]) =>
      set(attachedImagesAtom, (attached) => [...attached, ...images]),
    updateAttachedImage: (id: string, changes: Partial<AttachedImage>) =>
      set(attachedImagesAtom, (images) =>
        images.map((image) => (image.id === id ? { ...image, ...changes } : image)),
      ),
    removeAttachedImages(ids: readonly string[]): void {
      const isGone = ({ id }: AttachedImage) => ids.includes(id);
      for (const { previewUrl } of get(attachedImagesAtom).filter(isGone)) URL.revokeObjectURL(previewUrl);
      set(attachedImagesAtom, (images) => images.filter((image) => !isGone(image)));
    },

    setCanvasContext: (context: CanvasContext) => set(canvasContextAtom, context),
    /** Holds the question back until the work has ended, which sets the context or fails. */
    async awaitCanvasContext(work: Promise<void>): Promise<void> {
      set(comingContextsAtom, (count) => count + 1);
      await work.finally(() => set(comingContextsAtom, (count) => count - 1));
    },
    clearCanvasContext: () => set(canvasContextAtom, null),

    requestFocus: () => set(wishAtom, 'focus'),
    /** For who goes on with what somebody else has written into the field. */
    requestFocusAtEnd: () => set(wishAtom, 'focusEnd'),
    requestFileTag: () => set(wishAtom, 'fileTag'),
    clearWish: () => set(wishAtom, null),

    /** The words stay, also those of the tags, when the files are out of reach. */
    forgetTags(): void {
      if (get(fileMetasAtom).length === 0) return;
      composer.setDocument(documentOf(get(composer.userInputAtom)));
      composer.clearPendingTags();
    },

    /** Leaves the field empty. What it held can be put back later. */
    takeOut(): ComposerContent {
      const content = {
        document: get(documentAtom),
        images: get(attachedImagesAtom),
        canvasContext: get(canvasContextAtom),
      };
      set(attachedImagesAtom, []);
      composer.reset();
      return content;
    },
    putIn({ document, images, canvasContext }: ComposerContent): void {
      composer.reset();
      set(documentAtom, document);
      set(attachedImagesAtom, images);
      set(canvasContextAtom, canvasContext);
    },

    /** Begins afresh with a text, or with nothing. */
    reset(text = ''): void {
      composer.setDocument(documentOf(text));
      composer.clearPendingTags();
      composer.removeAttachedImages(get(attachedImagesAtom).map(({ id }) => id));
      composer.clearCanvasContext();
    },
  };
  return composer;
}

export function documentOf(text: string): InputDocument {
  return text.split('\n').map((line) => (line === '' ? [] : [line]));
}

/** A tag reads as its name after an "@". */
export function textOf(document: InputDocument): string {
  const partText = (part: string | FileMeta) => (typeof part === 'string' ? part : `@${baseName(part.path)}`);
  return document.map((line) => line.map(partText).join('')).join('\n');
}

function tagsIn(document: InputDocument): FileMeta[] {
  return document.flat().filter((part) => typeof part !== 'string');
}
