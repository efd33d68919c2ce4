/*
 * Simulates the service, the agent and two windows with their users, and throws a `Fault` as soon
 * as an expectation is broken. What a window experiences goes through `tell`, which passes the
 * event to `next`, carries out the effects on a bare editor state and compares the texts before
 * and after. Changes of the editor come back to `tell` as `changed` events. Requests wait in
 * `sent` until the world answers them, so the caller decides about order, delay and loss. Since
 * characters are unique, the shared records `typed` and `removed` suffice to tell a lost word from
 * a deleted one. After the last act, `settle` has to run before `check`.
 */
import type { Node } from '@tiptap/pm/model';
import { EditorState, TextSelection, type Transaction } from '@tiptap/pm/state';
import { fixTables } from '@tiptap/pm/tables';
import { canvasSchema } from '../../model/extensions.ts';
import { readNodeId } from '../../model/node-ids.ts';
import {
  type Call,
  type CanvasEvent,
  type CanvasSync,
  type Effect,
  isDirty,
  next,
  type Request,
  unopened,
} from '../canvas-sync.ts';
import { changeDocument } from '../change-document.ts';
import { areAlike, hasSameContent } from '../content.ts';
import { beginUndoStep, undo, undoSteps } from '../undo.ts';
import { StoredCanvas } from './stored-canvas.ts';

/**
 * A broken expectation, as opposed to a crash: the test tells only the message of a `Fault`, but
 * the whole stack of other errors.
 */
export class Fault extends Error {}

function assert(isRight: boolean, message: string): asserts isRight {
  if (!isRight) throw new Fault(message);
}

const { doc, paragraph, bulletList, listItem, table, tableRow, tableCell } = canvasSchema.nodes as Record<
  string,
  { create(attrs: null, content?: Node | Node[]): Node }
>;
const paragraphOf = (text: string): Node => paragraph?.create(null, canvasSchema.text(text)) as Node;

/** Each character is written only once, so that the test can follow it. */
const charactersOf = (content?: Node | null) => new Set(content?.textContent);

/**
 * Finds characters that stand in the text more than once: "abca" gives "a". Comparing `index` with
 * `indexOf` works because each generated character is a single UTF-16 unit.
 */
function doubledIn(content?: Node | null): Set<string> {
  const text = content?.textContent ?? '';
  return new Set([...text].filter((character, index) => text.indexOf(character) !== index));
}

/**
 * The same object can be held by a window and by `late`, so an answer stored in it is known in
 * both places.
 */
interface Sent {
  from: PersonAtWindow;
  request: Request;
  answer?: CanvasEvent;
}

/** A canvas at the service, two windows that show it, the agent, and a record of each character. */
export class World {
  readonly canvas: StoredCanvas;
  readonly windows = [new PersonAtWindow(this), new PersonAtWindow(this)] as const;
  /**
   * Only what users have typed. The first content and the agent's texts are missing here, so
   * `check` does not ask for them.
   */
  readonly typed = new Set<string>();
  /** For each removed character, who removed it. */
  readonly removed = new Map<string, Set<unknown>>();
  /** Requests that have timed out, but may still arrive. */
  readonly late: Sent[] = [];
  isReloaded = false;
  /**
   * Null while the agent is idle. With `written` it streams a new text; otherwise it revises the
   * paragraph that had this `nid` and `text` when it was chosen.
   */
  agent: { run: PersonAtWindow; nid?: number | null; text?: string; written?: Node[] } | null = null;
  /**
   * Counts up from U+4E00, a Han character. `piecesOf` makes each Han character a piece of its
   * own, so a merge can keep or drop them one by one.
   */
  #lastCharacter = 0x4e00;

  constructor(size: number, service: { tellsSaves: boolean }) {
    const words = () => paragraphOf(this.character() + this.character());
    const item = () => listItem?.create(null, words()) as Node;
    const row = () =>
      tableRow?.create(
        null,
        [words(), words()].map((cell) => tableCell?.create(null, cell) as Node),
      ) as Node;
    const kinds = [
      words,
      () => bulletList?.create(null, [item(), item(), item()]) as Node,
      () => table?.create(null, [row(), row()]) as Node,
    ];
    // The kinds take turns: a size of 4 gives a paragraph, a list, a table and a paragraph. One
    // more paragraph follows below, so that even a canvas of size 0 has a place for text.
    const blocks = Array.from({ length: size }, (_, index) => (kinds[index % kinds.length] as () => Node)());
    this.canvas = new StoredCanvas(doc?.create(null, [...blocks, words()]) as Node, service);
  }

  character(): string {
    return String.fromCharCode(this.#lastCharacter++);
  }

  /**
   * Records `who` for each character that is in `before` but not in `after`. `who` is a window,
   * 'agent' or 'restore', and several can have removed the same character.
   */
  lose(who: unknown, before: Set<string>, after: Set<string>): void {
    for (const character of before) {
      if (after.has(character)) continue;
      this.removed.set(character, (this.removed.get(character) ?? new Set()).add(who));
    }
  }

  /** Answers a request as the service does. */
  arrive(sent: Sent): CanvasEvent {
    const { request } = sent;
    // A request that has arrived once keeps its answer, so a late second arrival does not save
    // twice. `type` comes before `canvas` for a reason: `#isDone` carries out the request, and the
    // answer must show the canvas after that.
    const answer = sent.answer ?? {
      type: this.#isDone(request) ? 'answered' : 'refused',
      request,
      canvas: this.canvas.served,
    };
    sent.answer = answer;
    return answer;
  }

  /**
   * Carries out the request and tells whether it was accepted. A load always is; the others must
   * be based on the current version or revision, or else nothing changes.
   */
  #isDone(request: Request): boolean {
    const { canvas } = this;
    if (request.to === 'load') return true;
    if (request.to === 'restore') {
      // Version numbers begin at 1, so version 1 is at index 0.
      const content = canvas.versions[request.version - 1];
      if (!content || canvas.versions.length !== request.base.current_version) return false;
      // Has to come before the restore, while `canvas.content` still holds what is about to go.
      this.lose('restore', charactersOf(canvas.content), charactersOf(content));
      canvas.restore(request.version);
      return true;
    }
    if (canvas.revision !== request.base.revision) return false;
    if (request.to === 'save') canvas.save(request.content, request.id);
    else canvas.keepVersion();
    return true;
  }

  arriveLate(index: number): void {
    // Takes out one request at most, and none if the list is empty. The window is told even if it
    // has given up on the request or has been reloaded since.
    for (const sent of this.late.splice(index, 1)) sent.from.tell(this.arrive(sent));
  }

  /**
   * First the agent chooses a paragraph to revise or begins a new text. The next calls revise the paragraph, if nobody
   * has changed it, or stream the text.
   */
  runAgent(run: PersonAtWindow, choice: number): void {
    const { canvas } = this;
    const places: Node[] = [];
    canvas.content.descendants((node) => {
      if (node.isTextblock) places.push(node);
    });
    // The first call only makes the choice: multiples of 8 begin a new text, other numbers pick a
    // paragraph. Nothing is saved or posted yet, so users can get in between.
    if (!this.agent) {
      const place = places[choice % places.length];
      this.agent =
        choice % 8 && place ? { run, nid: readNodeId(place), text: place.textContent } : { run, written: [] };
      return;
    }
    // From here on `run` is ignored: events go to the window for which the agent began.
    const { nid, text, written } = this.agent;
    const before = charactersOf(canvas.content);
    if (written) {
      const character = this.character();
      written.push(paragraphOf(character));
      this.agent.run.posted.push({ type: 'streamed', delta: `<p>${character}</p>` });
      // Two of three choices leave the stream open. A multiple of 3 ends it, and the written
      // paragraphs then replace the whole content.
      if (choice % 3) return;
      canvas.keepVersion();
      canvas.save(doc?.create(null, written) as Node);
      canvas.keepVersion();
    } else {
      const { tr } = EditorState.create({ doc: canvas.content });
      canvas.content.descendants((node, position) => {
        if (!node.isTextblock || readNodeId(node) !== nid || node.textContent !== text) return;
        tr.insertText(this.character(), position + 1, position + 1 + node.content.size);
        // The end of the paragraph must be mapped, as its text has just been replaced. With two
        // characters at position 10 it ended at 14; with one new character it ends at 13.
        if (choice % 3 === 0)
          tr.insert(tr.mapping.map(position + node.nodeSize), paragraphOf(this.character()));
      });
      // If somebody has changed the paragraph, nothing matched and nothing is saved, but the run
      // still ends below.
      if (tr.docChanged) {
        canvas.keepVersion();
        canvas.save(tr.doc);
        canvas.keepVersion();
      }
    }
    this.lose('agent', before, charactersOf(canvas.content));
    // For multiples of 5 the window hears of an abort and gets no canvas, although the agent's
    // text may have been saved. It then has to learn of it in another way.
    const end: CanvasEvent =
      choice % 5 ? { type: 'written', canvas: canvas.served } : { type: 'streamAborted' };
    this.agent.run.posted.push(end);
    this.agent = null;
  }
}

const emptyEditor = () => EditorState.create({ schema: canvasSchema, plugins: [undoSteps()] });

/** A page with the canvas open, and its user. */
export class PersonAtWindow {
  readonly world: World;
  state: CanvasSync;
  editor = emptyEditor();
  isAutosaveSet = false;
  sent: Sent | null = null;
  /** Events of the agent's run that the page has yet to receive. */
  posted: CanvasEvent[] = [];
  /**
   * Calls without a `finished` effect so far. `check` expects none to be left.
   */
  calls = new Set<Call>();
  review: { beforeContent: Node; afterContent: Node } | null = null;
  #isComposing = false;
  #now = 0;

  constructor(world: World) {
    this.world = world;
    this.state = unopened(crypto.randomUUID());
  }

  call(call: Call): void {
    // Must come before `tell`, which may finish the call at once and would then find nothing to
    // delete.
    this.calls.add(call);
    this.tell({ type: 'called', call });
  }

  tell(event: CanvasEvent): void {
    // The texts before the event, for the checks below; `this.state` is replaced in between.
    const { draft, latest } = this.state;
    const [state, effects] = next(this.state, event);
    // The new state must be in place before the effects, since a change of the editor calls `tell`
    // again from within and builds on it.
    this.state = state;
    const isResolved = effects.some(
      (effect) => effect.type === 'finished' && effect.call.to === 'resolve' && effect.isOk,
    );
    for (const effect of effects) this.#carryOut(effect);
    assert(!this.state.draft || this.#isShown(this.state.draft), 'editor and state differ');
    // A choice between two texts may drop words, so it has its own rule. `changed` events are left
    // out, because they only report what the editor already holds.
    if (isResolved) this.#checkChoice(charactersOf(draft), charactersOf(latest?.content));
    else if (event.type !== 'changed') this.#checkTexts(event, draft, latest?.content);
  }

  /** If the user keeps their own words, those of the others must be in a version. */
  #checkChoice(mine: Set<string>, theirs: Set<string>): void {
    const after = charactersOf(this.state.draft);
    const kept = new Set(this.world.canvas.versions.flatMap((version) => [...charactersOf(version)]));
    for (const character of theirs) {
      assert(after.has(character) || kept.has(character), `${character} is in no version`);
    }
    // What the choice has dropped counts as removed by this user from now on, or later checks
    // would miss it.
    this.world.lose(this, new Set([...mine, ...theirs]), after);
  }

  #checkTexts(event: CanvasEvent, draft: Node | null, latest: Node | undefined): void {
    const { removed } = this.world;
    const before = charactersOf(draft);
    const after = charactersOf(this.state.draft);
    if (event.type === 'revert') this.#checkRevert(event, draft);
    else {
      for (const character of before) {
        assert(after.has(character) || removed.has(character), `${character} vanished from the editor`);
      }
      const canvas = 'canvas' in event ? event.canvas.content : null;
      // A character may stand twice if it already did so in the draft, in the latest content or in
      // the canvas that came with the event.
      const known = new Set([draft, latest, canvas].flatMap((content) => [...doubledIn(content)]));
      for (const character of doubledIn(this.state.draft)) {
        assert(known.has(character) || removed.has(character), `${character} is there twice`);
      }
    }
  }

  /** Reverting the agent's change must not remove what people have typed in other blocks. */
  #checkRevert(
    { beforeContent, afterContent }: Extract<CanvasEvent, { type: 'revert' }>,
    draft: Node | null,
  ): void {
    const after = charactersOf(this.state.draft);
    // Blocks of `afterContent` without an equal block in `beforeContent` are the agent's. Their
    // ids are compared, because users may have typed in them since, and such words may go with the
    // revert.
    const idsOfAgent = new Set<number | null>();
    afterContent.descendants((node) => {
      if (node.isTextblock && !holdsBlock(beforeContent, node)) idsOfAgent.add(readNodeId(node));
    });
    draft?.descendants((node) => {
      if (!node.isTextblock || idsOfAgent.has(readNodeId(node))) return;
      for (const character of node.textContent) {
        const isKept =
          after.has(character) || !this.world.typed.has(character) || this.world.removed.has(character);
        assert(isKept, `${character} was reverted with the agent's text`);
      }
    });
    this.world.lose(this, charactersOf(draft), after);
  }

  #carryOut(effect: Effect): void {
    switch (effect.type) {
      case 'send': {
        const { request } = effect;
        // `sent` has to be emptied before the next request, by an answer, a timeout or a reload.
        assert(this.sent === null, 'two requests at a time');
        if (request.to === 'save') {
          assert(this.state.base !== null, 'saved without loaded content');
          assert(this.#isShown(request.content), 'saved something else than the editor holds');
        }
        this.sent = { from: this, request };
        return;
      }
      case 'finished': {
        this.calls.delete(effect.call);
        // A successful snapshot of the current text must leave nothing unsaved. With `isOfSaved`
        // this is not asked.
        const isClosed = effect.call.to === 'snapshot' && !effect.call.isOfSaved && effect.isOk;
        assert(!isClosed || !isDirty(this.state), 'closed with unsaved edits');
        return;
      }
      case 'autosaveIn':
        this.isAutosaveSet = true;
        return;
      case 'startFromHistoryCommit':
        this.review = effect;
        return;
      case 'replaceDocumentSilently':
        this.#change(
          changeDocument(this.editor, effect.content, this.#isComposing).setMeta('addToHistory', false),
        );
        return;
      case 'applyHistoryCommit': {
        const before = this.editor.doc;
        this.#change(beginUndoStep(changeDocument(this.editor, effect.content, this.#isComposing)));
        // An empty transaction that begins another step, so that what is typed next does not join
        // the change above.
        this.#change(beginUndoStep(this.editor.tr));
        // Editor states are immutable, so the undo is tried on a copy and `this.editor` keeps the
        // change.
        let undone = this.editor;
        undo(undone, (transaction) => {
          undone = undone.apply(transaction);
        });
        assert(hasSameContent(undone.doc, before), 'one undo step does not lead back');
      }
    }
  }

  #change(transaction: Transaction): void {
    const composed = this.#composed;
    // A clock of its own, 200 ms per transaction, keeps the result independent of how fast the
    // test runs.
    this.#now += 200;
    this.editor = this.editor.apply(transaction.setTime(this.#now));
    // While a syllable is being composed, the text block around the caret must stay equal,
    // whatever changes elsewhere.
    assert(!composed || composed.eq(this.#composed as Node), 'touched what is being composed');
    if (transaction.docChanged) this.#tellChange();
  }

  #tellChange(): void {
    this.tell({
      type: 'changed',
      draft: this.editor.doc,
      composed: this.#isComposing ? this.editor.selection.$head.node(1) : null,
    });
  }

  get #composed(): Node | null {
    return this.#isComposing ? this.editor.selection.$head.parent : null;
  }

  /** Block ids are updated after a composition has ended. */
  #isShown(content: Node): boolean {
    return this.#isComposing ? areAlike(content, this.editor.doc) : content.eq(this.editor.doc);
  }

  /** Begins or ends the composition of a syllable. */
  compose(isComposing: boolean): void {
    if (this.#isComposing === isComposing) return;
    this.#isComposing = isComposing;
    this.#tellChange();
  }

  edit(transaction: Transaction): void {
    if (!this.state.draft || this.state.streamingContent !== null) return;
    // Adds missing cells to the rows of tables, as the editor does.
    const fixed = fixTables(this.editor.apply(transaction), this.editor);
    // The repairs join the user's transaction, so that both are one change, and `after` below
    // includes them.
    for (const step of fixed?.steps ?? []) transaction.step(step);
    const before = charactersOf(this.editor.doc);
    const after = charactersOf(transaction.doc);
    this.world.lose(this, before, after);
    // Characters that an undo brings back must not get lost again.
    const { request, base, unanswered } = this.state;
    // The user's texts that the service may already have: the base, the content on its way and the
    // saves without an answer.
    const sent = request && 'content' in request ? request.content : null;
    const known = new Set(
      [base?.content, sent, ...unanswered.map(({ content }) => content)].flatMap((content) => [
        ...charactersOf(content),
      ]),
    );
    // For characters that are new in the editor and not in those texts, earlier removals by this
    // user, the agent or a restore no longer excuse a loss. A removal by the other window still
    // does.
    for (const character of after) {
      if (before.has(character) || known.has(character)) continue;
      for (const who of [this, 'agent', 'restore']) this.world.removed.get(character)?.delete(who);
    }
    this.#change(transaction);
  }

  write(): void {
    if (!this.state.draft || this.state.streamingContent !== null) return;
    if (!this.editor.selection.$head.parent.isTextblock) return;
    const character = this.world.character();
    this.world.typed.add(character);
    this.edit(this.editor.tr.insertText(character));
    // Every third character code leaves a composition open until this user's next act, so that
    // other events can meet it.
    this.compose(character.charCodeAt(0) % 3 === 0);
  }

  select(choice: number): void {
    const { doc: shown, tr } = this.editor;
    // The remainder covers each position from 0 to the end of the document, and `near` moves to
    // the closest place for a caret.
    const selection = TextSelection.near(shown.resolve(choice % (shown.content.size + 1)));
    this.editor = this.editor.apply(tr.setSelection(selection));
  }

  split(): void {
    const { tr, selection } = this.editor;
    const isInItem = selection.$head.node(-1)?.type.name === 'listItem';
    // In a list item, a depth of 2 splits the paragraph and its item, so the second half becomes
    // an item of its own.
    this.edit(tr.split(selection.head, isInItem ? 2 : 1));
  }

  erase(count: number): void {
    const { tr, selection } = this.editor;
    const { $head, head } = selection;
    // Erases backwards but not beyond the beginning of the text block: with two characters before
    // the caret, a count of 4 removes two.
    if ($head.parentOffset) this.edit(tr.delete(Math.max($head.start(), head - count), head));
  }

  restore(choice: number): void {
    const expectedVersion = this.world.canvas.versions.length;
    this.call({ to: 'restore', version: 1 + (choice % expectedVersion), expectedVersion });
  }

  resolve(keepMine: boolean): void {
    if (this.state.isInConflict) this.call({ to: 'resolve', keepMine });
  }

  revert(): void {
    if (this.review) this.tell({ ...this.review, type: 'revert' });
    this.review = null;
  }

  fireAutosave(): void {
    if (!this.isAutosaveSet) return;
    // Reset before `tell`, as the event may set the autosave again.
    this.isAutosaveSet = false;
    this.tell({ type: 'autosaveDue' });
  }

  receiveAnswer(answer: CanvasEvent | undefined): void {
    if (!answer) return;
    // Must be empty before `tell`, because the answer may lead to the next request, and `send`
    // allows only one at a time.
    this.sent = null;
    this.tell(answer);
  }

  timeOut(): void {
    if (!this.sent) return;
    this.world.late.push(this.sent);
    this.receiveAnswer({ type: 'failed', request: this.sent.request, message: 'No answer' });
  }

  receiveRunEvent(): void {
    const event = this.posted.shift();
    if (event) this.tell(event);
  }

  /** Reloads the page, which loses its unsaved text. */
  reload(): void {
    const { draft, base } = this.state;
    this.world.isReloaded = true;
    // Only characters that are missing in the base count as removed here, since the others were
    // loaded or saved.
    this.world.lose(this, charactersOf(draft), charactersOf(base?.content));
    // The request outlives the page: it can still arrive and change the canvas.
    if (this.sent) this.world.late.push(this.sent);
    Object.assign(this, {
      state: unopened(crypto.randomUUID()),
      editor: emptyEditor(),
      isAutosaveSet: false,
      sent: null,
    });
    Object.assign(this, { review: null, posted: [], calls: new Set() });
  }
}

function holdsBlock(content: Node, block: Node): boolean {
  let isThere = false;
  content.descendants((node) => {
    // `eq` compares attributes as well, so a block with the same text but another id is not found.
    isThere ||= node.eq(block);
  });
  return isThere;
}

/** Lets all work end: nobody types, every request is answered, and all windows load the canvas again. */
export function settle(world: World): void {
  for (const window of world.windows) window.compose(false);
  // Comes to rest three times. After the first and the second time, both windows load and save
  // again, so that what one has saved last also reaches the other.
  for (let looks = 0, rounds = 0; looks < 3; rounds += 1) {
    assert(rounds < 300, 'never comes to rest');
    // With 3, an idle agent picks a paragraph, a stream ends and the run closes with `written`, so
    // the loop takes two calls at most.
    while (world.agent) world.runAgent(world.agent.run, 3);
    while (world.late.length) world.arriveLate(0);
    // The filter does the work as well: each window takes one waiting step per round, and
    // conflicts are resolved in favour of either side by turns.
    const busy = world.windows.filter((window) => {
      if (window.posted.length) window.receiveRunEvent();
      else if (window.sent) window.receiveAnswer(world.arrive(window.sent));
      else if (window.state.isInConflict) window.resolve(rounds % 2 === 0);
      else if (window.isAutosaveSet) window.fireAutosave();
      else return false;
      return true;
    });
    if (busy.length) continue;
    looks += 1;
    rounds = 0;
    if (looks === 3) return;
    for (const window of world.windows) for (const to of ['load', 'snapshot'] as const) window.call({ to });
  }
}

/** Checks that all windows agree with the service, and that nothing typed is gone unless somebody removed it. */
export function check({ canvas, typed, removed, windows, isReloaded }: World): void {
  for (const { editor, calls } of windows) {
    assert(
      areAlike(editor.doc, canvas.content),
      `editor and service differ: ${editor.doc} ${canvas.content}`,
    );
    assert(!calls.size, 'a call never ends');
  }
  const there = charactersOf(canvas.content);
  // A typed character may be gone only if a removal is still on record; `edit` deletes such
  // records when an undo brings the character back.
  for (const character of typed) {
    assert(there.has(character) || Boolean(removed.get(character)?.size), `${character} is lost`);
  }
  const kept = charactersOf(canvas.versions.at(-1));
  // The newest version must hold all characters of the canvas, unless a page was reloaded in this
  // round.
  assert(isReloaded || [...there].every((character) => kept.has(character)), 'no version of the last edits');
}
