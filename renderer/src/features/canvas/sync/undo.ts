import { Extension } from '@tiptap/core';
import type { Node } from '@tiptap/pm/model';
import {
  type Command,
  type EditorState,
  Plugin,
  PluginKey,
  Selection,
  type SelectionBookmark,
  type Transaction,
} from '@tiptap/pm/state';
import { changeDocument } from './change-document.ts';
import { hasSameContent } from './content.ts';
import { merge } from './merge.ts';

const MOST_STEPS = 100;
/** Typing after a longer pause begins a new undo step. */
const PAUSE_MS = 500;

/** The document before and after a change by the user. */
interface Step {
  before: Node;
  after: Node;
  /** The selection to restore when the step is undone or redone, if it is known. */
  selection: SelectionBookmark | null;
}

interface Steps {
  done: readonly Step[];
  undone: readonly Step[];
  /** The last step, as long as further typing is added to it. */
  growing: { at: number; composition: unknown; places: readonly [from: number, to: number][] } | null;
}

const steps = new PluginKey<Steps>('undoSteps');
const NEXT = 'beginsUndoStep';

/** Begins a new undo step with this transaction, or with the next one if this changes nothing. */
export function beginUndoStep(transaction: Transaction): Transaction {
  return transaction.setMeta(NEXT, true);
}

export const undoDepth = (state: EditorState): number => steps.getState(state)?.done.length ?? 0;
export const redoDepth = (state: EditorState): number => steps.getState(state)?.undone.length ?? 0;

/**
 * Undoes only what this user did. Others may have written in the same place since, so the document before the step is
 * merged with the current one.
 */
export const undo: Command = (state, dispatch) => goBack(state, dispatch, false);
export const redo: Command = (state, dispatch) => goBack(state, dispatch, true);

function goBack(
  state: EditorState,
  dispatch: ((transaction: Transaction) => void) | undefined,
  isRedo: boolean,
): boolean {
  const { done, undone } = steps.getState(state) as Steps;
  const [from, to] = isRedo ? [[...undone], [...done]] : [[...done], [...undone]];
  if (from.length === 0) return false;
  if (!dispatch) return true;
  for (let step = from.pop(); step; step = from.pop()) {
    const [before, after] = isRedo ? [step.before, step.after] : [step.after, step.before];
    const doc = merge(before, after, state.doc, 'theirs') as Node;
    const selection = hasSameContent(state.doc, before) ? state.selection.getBookmark() : null;
    to.push({ ...step, selection });
    // If somebody else has already undone this step, nothing would change, so the next one is undone instead.
    if (hasSameContent(doc, state.doc) && from.length > 0) continue;
    const transaction = changeDocument(state, doc, false);
    transaction.setSelection(selectionAfter(transaction, hasSameContent(doc, after) ? step.selection : null));
    const [left, right] = isRedo ? [to, from] : [from, to];
    dispatch(transaction.setMeta(steps, { done: left, undone: right, growing: null }));
    break;
  }
  return true;
}

function selectionAfter(transaction: Transaction, bookmark: SelectionBookmark | null): Selection {
  if (bookmark) return bookmark.resolve(transaction.doc);
  const [place] = placesOf(transaction);
  return place ? Selection.near(transaction.doc.resolve(place[1])) : transaction.selection;
}

/** The ranges that a transaction has changed, as positions after it. */
function placesOf({ mapping }: Transaction): [from: number, to: number][] {
  const places: [number, number][] = [];
  for (const [index, map] of mapping.maps.entries()) {
    const rest = mapping.slice(index + 1);
    map.forEach((_from, _to, from, to) => {
      places.push([rest.map(from, -1), rest.map(to, 1)]);
    });
  }
  return places;
}

function follow(value: Steps, transaction: Transaction, state: EditorState): Steps {
  const changed = transaction.getMeta(steps) as Steps | undefined;
  if (changed) return changed;
  const growing = transaction.getMeta(NEXT) ? null : value.growing;
  if (!transaction.docChanged) return growing === value.growing ? value : { ...value, growing };
  const cause = transaction.getMeta('appendedTransaction') as Transaction | undefined;
  if (cause?.getMeta(steps)) return value;
  if ((cause ?? transaction).getMeta('addToHistory') === false) {
    // New ids of blocks don't end the current undo step.
    return hasSameContent(transaction.before, transaction.doc) ? value : { ...value, growing: null };
  }
  const composition = transaction.getMeta('composition') ?? growing?.composition;
  const next = { at: transaction.time, composition, places: placesOf(transaction) };
  const last = value.done.at(-1);
  const { before, doc: after } = transaction;
  if (last && growing && (cause || isSameStep(growing, transaction))) {
    return { done: [...value.done.slice(0, -1), { ...last, after }], undone: [], growing: next };
  }
  const step = { before, after, selection: state.selection.getBookmark() };
  return { done: [...value.done, step].slice(-MOST_STEPS), undone: [], growing: next };
}

function isSameStep(
  { at, composition, places }: NonNullable<Steps['growing']>,
  transaction: Transaction,
): boolean {
  const own = transaction.getMeta('composition');
  if (own !== undefined && own === composition) return true;
  const isNear = transaction.mapping.maps.some((map) => {
    let isTouching = false;
    map.forEach((from, to) => {
      isTouching ||= places.some(([start, end]) => from <= end && to >= start);
    });
    return isTouching;
  });
  return isNear && transaction.time - at <= PAUSE_MS;
}

export const undoSteps = (): Plugin<Steps> =>
  new Plugin<Steps>({
    key: steps,
    state: {
      init: () => ({ done: [], undone: [], growing: null }),
      apply: (transaction, value, state) => follow(value, transaction, state),
    },
    props: {
      handleDOMEvents: {
        // Sent by the undo and redo items in the menus of the operating system.
        beforeinput(view, event) {
          const command = { historyUndo: undo, historyRedo: redo }[event.inputType];
          if (!command || !view.editable) return false;
          event.preventDefault();
          return command(view.state, view.dispatch);
        },
      },
    },
  });

declare module '@tiptap/core' {
  interface Commands<ReturnType> {
    undoSteps: { undo(): ReturnType; redo(): ReturnType };
  }
}

/** Unlike the commands of the editor's library, these don't scroll. */
export const undoRedoNoScroll = Extension.create({
  name: 'undoRedo',
  addCommands: () => ({
    undo:
      () =>
      ({ state, dispatch }) =>
        undo(state, dispatch),
    redo:
      () =>
      ({ state, dispatch }) =>
        redo(state, dispatch),
  }),
  addKeyboardShortcuts() {
    const redo = () => {
      this.editor.commands.redo();
      // Otherwise the editor would try the key without Shift, which is undo.
      return true;
    };
    return { 'Mod-z': () => this.editor.commands.undo(), 'Shift-Mod-z': redo, 'Mod-y': redo };
  },
  addProseMirrorPlugins: () => [undoSteps()],
});
