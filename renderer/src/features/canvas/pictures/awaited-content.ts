import {
  Plugin,
  PluginKey,
  type Selection,
  type SelectionBookmark,
  type Transaction,
} from '@tiptap/pm/state';
import { Decoration, DecorationSet, type EditorView } from '@tiptap/pm/view';

/** Where content will be inserted once it is loaded. The place moves along when the text changes. */
interface Place {
  id: object;
  bookmark: SelectionBookmark;
}

type Change = { add: Place } | { remove: object };

const key = new PluginKey<readonly Place[]>('awaitedContent');

/** Shows a spinner at each place that waits for its content. */
export const awaitedContent = new Plugin<readonly Place[]>({
  key,
  state: {
    init: () => [],
    apply(transaction, before) {
      const places = transaction.docChanged
        ? before.map(({ id, bookmark }) => ({ id, bookmark: bookmark.map(transaction.mapping) }))
        : before;
      const change: Change | undefined = transaction.getMeta(key);
      if (!change) return places;
      return 'add' in change ? [...places, change.add] : places.filter(({ id }) => id !== change.remove);
    },
  },
  props: {
    decorations(state) {
      const places = key.getState(state) ?? [];
      if (places.length === 0) return null;
      const signs = places.map(({ bookmark }) =>
        Decoration.widget(bookmark.resolve(state.doc).to, sign, { side: 1 }),
      );
      return DecorationSet.create(state.doc, signs);
    },
  },
});

function sign(): HTMLElement {
  const element = document.createElement('span');
  element.className = 'awaited-content';
  return element;
}

/**
 * Calls `put` with the selection given here once the content is loaded. If the user has gone on elsewhere, their own
 * selection is restored afterwards.
 */
export async function putLater<Content>(
  view: EditorView,
  selection: Selection,
  content: Promise<Content>,
  put: (content: Content) => void,
): Promise<void> {
  const place = hold(view, selection);
  try {
    const loaded = await content;
    if (view.isDestroyed || !view.editable) return;
    const own = view.state.selection;
    const target = place.selection();
    if (!target) return;
    if (own.eq(target)) put(loaded);
    else {
      const back = hold(view, own);
      view.dispatch(view.state.tr.setSelection(target));
      put(loaded);
      const later = back.selection();
      if (later) view.dispatch(back.release(view.state.tr).setSelection(later));
    }
  } finally {
    if (!view.isDestroyed) view.dispatch(place.release(view.state.tr));
  }
}

function hold(view: EditorView, selection: Selection) {
  const id = {};
  view.dispatch(view.state.tr.setMeta(key, { add: { id, bookmark: selection.getBookmark() } }));
  return {
    selection: () => {
      const place = key.getState(view.state)?.find((known) => known.id === id);
      return place?.bookmark.resolve(view.state.doc);
    },
    release: (transaction: Transaction) => transaction.setMeta(key, { remove: id }),
  };
}
