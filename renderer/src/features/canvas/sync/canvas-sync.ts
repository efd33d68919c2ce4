import type { Node } from '@tiptap/pm/model';
import type { SaveId } from '#shared/service-api/canvases.ts';
import { areAlike, hasSameContent } from './content.ts';
import { findAncestor } from './find-ancestor.ts';
import { merge } from './merge.ts';

/** A state of the canvas that the service has stored. */
export interface Served {
  readonly content: Node;
  readonly revision: number;
  readonly current_version: number;
  /** The last save that the service has taken from each editor. Absent at services that don't keep the ids of saves. */
  readonly latest_saves?: SaveId[] | undefined;
}

export interface SentSave {
  readonly id: SaveId;
  readonly content: Node;
}

/** Unsaved text of a page that was closed before the service had stored it. */
export interface UnsavedPageText {
  readonly draft: Node;
  readonly base: Served;
  readonly unanswered: readonly SentSave[];
}

/** Something that the page has asked for and waits for. The `finished` effect returns the same object. */
export type Call =
  | { to: 'load' }
  /** `isForced`: saves even without edits, so that the service gives every block an id. */
  | { to: 'save'; isForced?: boolean }
  /** `isOfSaved`: stores a version of the last saved state, without text that was typed since. */
  | { to: 'snapshot'; isOfSaved?: boolean }
  | { to: 'restore'; version: number; expectedVersion: number }
  /** Ends a conflict: either the user's words stay, or the canvas becomes what the service has. */
  | { to: 'resolve'; keepMine: boolean };

/** The service compares the revision or version in `base` with its current one, and refuses outdated requests. */
export type Request =
  /** `isCheck`: finds out whether the service has taken a save that it did not answer. */
  | { to: 'load'; isCheck?: boolean }
  | { to: 'save'; content: Node; base: Served; id: SaveId }
  | { to: 'snapshot'; base: Served }
  | { to: 'restore'; version: number; base: Served };

/**
 * The state of one canvas in one page: the editor's document (`draft`), the service's state on which the draft is based
 * (`base`), and a newer state of the service that has yet to be merged into the draft (`latest`).
 */
export interface CanvasSync {
  /** Null until the canvas is loaded. */
  readonly draft: Node | null;
  /** The top-level block in which the user is composing a character, such as a Korean syllable. */
  readonly composed: Node | null;
  readonly base: Served | null;
  /** Newer than `base`, and not merged into the draft yet. */
  readonly latest: Served | null;
  /** The user and somebody else changed the same words. Nothing is saved until the user has chosen. */
  readonly isInConflict: boolean;
  /** The request that waits for its answer. Only one is sent at a time. */
  readonly request: Request | null;
  readonly lastSave: SaveId;
  /** Saves that got no answer. The service may have taken one of them, or one may still arrive there. */
  readonly unanswered: readonly SentSave[];
  /** True from a save without an answer until the service has sent its current state. */
  readonly isUnsure: boolean;
  readonly calls: readonly Call[];
  readonly streamingContent: string | null;
  /** The last revision that the agent wrote. */
  readonly writtenRevision: number;
  /** The draft before and after the last merge of a single revision. If the agent wrote that, it can be reviewed. */
  readonly lastMerge: { revision: number; beforeContent: Node; afterContent: Node } | null;
  readonly hasUserEditSinceSnapshot: boolean;
  /** The last revision that is known to be stored as a version. */
  readonly keptRevision: number;
  readonly isAutosaveSet: boolean;
  readonly loadError: string | null;
  readonly saveError: string | null;
}

export type CanvasEvent =
  /** Follows every change of the editor's document, also those by the effects below, and the end of a composition. */
  | { type: 'changed'; draft: Node; composed: Node | null }
  /** `mergeUnsavedText` has merged the unsaved text of a closed page. */
  | ({ type: 'recovered' } & Recovered)
  | { type: 'called'; call: Call }
  | { type: 'autosaveDue' }
  | { type: 'answered'; request: Request; canvas: Served }
  /** The service refused the request, since its state is no longer `base`, and sent its current one. */
  | { type: 'refused'; request: Request; canvas: Served }
  /** Also if no answer came in time. `isRejected`: the service answered that it did nothing. */
  | { type: 'failed'; request: Request; message: string; isRejected?: boolean }
  | { type: 'streamed'; delta: string }
  /**
   * The agent has finished writing or revising. `before`: the service's state right before that, if it is new to the
   * page.
   */
  | { type: 'written'; canvas: Served; before?: Served | undefined }
  | { type: 'streamAborted' }
  | { type: 'revert'; beforeContent: Node; afterContent: Node };

export type Effect =
  | { type: 'send'; request: Request }
  | { type: 'finished'; call: Call; isOk: boolean }
  /** Replaces an earlier timer. */
  | { type: 'autosaveIn'; milliseconds: number }
  | { type: 'replaceDocumentSilently'; content: Node }
  /** Changes the document as one undo step. */
  | { type: 'applyHistoryCommit'; content: Node }
  | { type: 'startFromHistoryCommit'; beforeContent: Node; afterContent: Node };

const AUTOSAVE_MS = 3_000;
const RETRY_MS = 15_000;
/** Each holds a copy of the whole text, so only the latest are kept. Older ones will hardly arrive any more. */
const MOST_UNANSWERED = 5;

/** The state before the first load. `editor`: an id that tells the saves of this page from those of other pages. */
export const unopened = (editor: string): CanvasSync => ({
  draft: null,
  composed: null,
  base: null,
  latest: null,
  isInConflict: false,
  request: null,
  lastSave: { editor, number: 0 },
  unanswered: [],
  isUnsure: false,
  calls: [],
  streamingContent: null,
  writtenRevision: 0,
  lastMerge: null,
  hasUserEditSinceSnapshot: false,
  keptRevision: 0,
  isAutosaveSet: false,
  loadError: null,
  saveError: null,
});

export function isDirty({ draft, base }: CanvasSync): boolean {
  return draft !== null && base !== null && !areAlike(draft, base.content);
}

type Recovered = Pick<CanvasSync, 'base' | 'latest' | 'unanswered'> & { readonly draft: Node };

/**
 * Merges the unsaved text of a closed page into the draft. Returns null if that has to wait: while the draft can't be
 * changed, or if there is a conflict and the draft has unsaved edits as well.
 */
export function mergeUnsavedText(state: CanvasSync, left: UnsavedPageText): Recovered | null {
  const { draft, base, latest, unanswered, composed, streamingContent } = state;
  if (!draft || !base || latest || composed || streamingContent !== null) return null;
  // The service takes a late save of the closed page only while the revision is the same.
  const isOfSameRevision = left.base.revision === base.revision;
  const takenSave = isOfSameRevision ? undefined : findTakenSave(left, base);
  const grown = merge((takenSave ?? left.base).content, left.draft, base.content);
  const merged = grown && merge(base.content, grown, draft);
  if (merged) {
    return {
      draft: merged,
      base,
      latest,
      unanswered: isOfSameRevision ? [...unanswered, ...left.unanswered] : unanswered,
    };
  }
  return isDirty(state) ? null : { ...left, latest: base };
}

type Changing = { -readonly [Field in keyof CanvasSync]: CanvasSync[Field] };

/**
 * Computes the state of a canvas after an event, and the effects that the caller carries out before the next event. New
 * content of the service is always merged into the draft, whether the agent or another window wrote it.
 */
export function next(before: CanvasSync, event: CanvasEvent): [CanvasSync, Effect[]] {
  const state: Changing = { ...before };
  const effects: Effect[] = [];
  if ('request' in event) handleResponse(state, event, effects);
  else handleEvent(state, event, effects);
  // Typing needs no merge unless the service has something new.
  if (!mustMergeWait(state) && (state.latest || event.type !== 'changed')) mergeLatest(state, effects);
  continueCalls(state, effects);
  return [state, effects];
}

type ResponseEvent = Extract<CanvasEvent, { request: Request }>;

/**
 * Merging waits for the answer to a save, since new content of the service may or may not include it, and for the end
 * of a text that the agent is writing.
 */
function mustMergeWait({ request, streamingContent }: CanvasSync): boolean {
  return (request !== null && request.to !== 'load') || streamingContent !== null;
}

function canSave(state: CanvasSync): boolean {
  return state.draft !== null && !state.latest && state.streamingContent === null;
}

function handleEvent(state: Changing, event: Exclude<CanvasEvent, ResponseEvent>, effects: Effect[]): void {
  const { draft } = state;
  switch (event.type) {
    case 'changed':
      if (!draft) return;
      state.draft = event.draft;
      state.composed = event.composed;
      if (areAlike(draft, event.draft)) return;
      state.hasUserEditSinceSnapshot = true;
      setAutosave(state, AUTOSAVE_MS, effects);
      return;
    case 'recovered':
      show(state, event.draft, effects);
      Object.assign(state, { base: event.base, latest: event.latest, unanswered: event.unanswered });
      state.hasUserEditSinceSnapshot = true;
      return;
    case 'called':
      state.calls = [...state.calls, event.call];
      return;
    case 'autosaveDue':
      state.isAutosaveSet = false;
      if (canSave(state) && isDirty(state) && !state.request) state.calls = [...state.calls, { to: 'save' }];
      return;
    case 'streamed':
      state.streamingContent = (state.streamingContent ?? '') + event.delta;
      return;
    case 'written':
      state.streamingContent = null;
      state.writtenRevision = event.canvas.revision;
      // Only a load tells which of the unanswered saves the agent's text is based on.
      if (state.unanswered.length && !event.canvas.latest_saves) {
        state.calls = [...state.calls, { to: 'load' }];
        return;
      }
      if (event.before) {
        noteServiceState(state, { ...event.before, latest_saves: event.canvas.latest_saves });
        if (!mustMergeWait(state)) mergeLatest(state, effects);
      }
      noteServiceState(state, event.canvas);
      return;
    case 'streamAborted':
      if (state.streamingContent === null) return;
      state.streamingContent = null;
      state.calls = [...state.calls, { to: 'load' }];
      return;
    case 'revert':
      if (!draft) return;
      state.hasUserEditSinceSnapshot = true;
      // What was written since the agent's change stays.
      show(state, merge(event.afterContent, event.beforeContent, draft, 'theirs') as Node, effects, true);
  }
}

function handleResponse(state: Changing, event: ResponseEvent, effects: Effect[]): void {
  const { request, type } = event;
  if (request !== state.request) return;
  state.request = null;
  const isLoad = request.to === 'load' && !request.isCheck;
  if (type === 'failed') {
    if (isLoad) state.loadError = event.message;
    else state.saveError = event.message;
    if (request.to === 'save' && !event.isRejected) noteUnanswered(state, request);
    for (const call of state.calls) finish(state, call, false, effects);
    return;
  }
  const { canvas } = event;
  // The service can be reached again, so the failed save is tried again soon.
  if (isLoad && state.saveError !== null && isDirty(state)) setAutosave(state, AUTOSAVE_MS, effects);
  if (isLoad) state.loadError = null;
  else state.saveError = null;
  if (request.to === 'load' || type === 'refused') state.isUnsure = false;
  if (type === 'answered' && request.to === 'save') {
    // The user may have typed since the save was sent, so the ids in its answer are merged into the draft.
    show(state, merge(request.content, state.draft as Node, canvas.content, 'mine') as Node, effects);
    if (canvas.revision !== state.base?.revision) state.unanswered = [];
    state.base = canvas;
    if (state.latest && state.latest.revision <= canvas.revision) state.latest = null;
  } else if (isFromBackup(state, event)) {
    // The draft still has what the service has lost, and is saved again.
    Object.assign(state, { base: canvas, latest: null, unanswered: [], isInConflict: false });
  } else noteServiceState(state, canvas, type === 'refused');
  if (type === 'answered' && request.to === 'snapshot') {
    state.keptRevision = canvas.revision;
    state.hasUserEditSinceSnapshot = isDirty(state);
  }
  const [call] = state.calls;
  if (!call || call.to !== request.to || waitsForAllEdits(call)) return;
  if (type === 'answered' || call.to === 'restore') finish(state, call, type === 'answered', effects);
}

function noteUnanswered(state: Changing, { id, content }: Extract<Request, { to: 'save' }>): void {
  const others = state.unanswered.filter(
    (sent) => sent.id.number !== id.number || sent.id.editor !== id.editor,
  );
  state.unanswered = [...others, { id, content }].slice(-MOST_UNANSWERED);
  state.isUnsure = true;
  state.latest = null;
}

/**
 * Whether the service was restored from a backup. The answer to a load is also older if the agent wrote in the
 * meantime.
 */
function isFromBackup(
  { base, writtenRevision }: CanvasSync,
  { type, canvas }: Exclude<ResponseEvent, { type: 'failed' }>,
) {
  if (!base || canvas.revision >= base.revision) return false;
  return type === 'refused' || base.revision !== writtenRevision;
}

function noteServiceState(state: Changing, canvas: Served, isRefusal = false): void {
  const { revision, current_version } = canvas;
  const known = state.latest ?? (isRefusal ? null : state.base);
  if (!known || revision > known.revision) state.latest = canvas;
  else if (state.latest?.revision === revision) state.latest = { ...state.latest, current_version };
  else if (state.base?.revision === revision) {
    const latest_saves = canvas.latest_saves ?? state.base.latest_saves;
    state.base = { ...state.base, current_version, latest_saves };
  }
}

/** Merges the latest state of the service into the draft, unless both changed the same words. */
function mergeLatest(state: Changing, effects: Effect[]): void {
  const { draft, latest, base } = state;
  if (latest && draft && base) {
    const takenSave = findTakenSave({ base, unanswered: state.unanswered }, latest);
    const afterContent = merge(takenSave?.content ?? base.content, draft, latest.content);
    state.isInConflict = !afterContent;
    if (!afterContent) return;
    const { composed } = state;
    if (composed && !afterContent.children.some((block) => hasSameContent(block, composed))) return;
    // Only a change by the agent can be undone and reverted here. Several revisions may also contain changes by other
    // people.
    const isOneRevision = latest.revision === base.revision + (takenSave ? 2 : 1);
    show(state, afterContent, effects, isOneRevision && latest.revision === state.writtenRevision);
    if (isOneRevision && !hasSameContent(draft, afterContent)) {
      state.lastMerge = { revision: latest.revision, beforeContent: draft, afterContent };
    }
  } else if (latest) {
    state.draft = latest.content;
    effects.push({ type: 'replaceDocumentSilently', content: latest.content });
  }
  if (latest) Object.assign(state, { base: latest, latest: null, unanswered: [] });
  else if (draft && base) show(state, merge(base.content, draft, base.content) as Node, effects);
  startReview(state, effects);
}

/** The unanswered save that the service has taken after all, and on which its content is based. */
function findTakenSave(
  { base, unanswered }: Pick<UnsavedPageText, 'base' | 'unanswered'>,
  { content, revision, latest_saves }: Served,
): SentSave | undefined {
  if (latest_saves) {
    return unanswered.findLast(({ id }) =>
      latest_saves.some(({ editor, number }) => editor === id.editor && number === id.number),
    );
  }
  if (revision === base.revision + 1) return unanswered.findLast((sent) => areAlike(sent.content, content));
  return findAncestor(base.content, unanswered, content);
}

/** Offers the last merged change for review if the agent made it. Changes from other windows need no review. */
function startReview(state: Changing, effects: Effect[]): void {
  const { lastMerge, writtenRevision } = state;
  if (lastMerge?.revision !== writtenRevision) return;
  const { beforeContent, afterContent } = lastMerge;
  effects.push({ type: 'startFromHistoryCommit', beforeContent, afterContent });
  state.lastMerge = null;
}

function show(state: Changing, content: Node, effects: Effect[], isUndoStep = false): void {
  const before = state.draft as Node;
  state.draft = content;
  if (isUndoStep && !hasSameContent(before, content)) effects.push({ type: 'applyHistoryCommit', content });
  else if (!before.eq(content)) effects.push({ type: 'replaceDocumentSilently', content });
}

/** Continues the first waiting call, and makes sure that there is a timer to save unsaved edits. */
function continueCalls(state: Changing, effects: Effect[]): void {
  const isKept = !isDirty(state) && !state.hasUserEditSinceSnapshot;
  for (const call of state.calls) if (waitsForAllEdits(call) && isKept) finish(state, call, true, effects);
  while (!state.request && state.calls[0]) {
    const step = nextStepOf(state.calls[0], state, effects);
    if (step === null) return;
    if (typeof step === 'boolean') finish(state, state.calls[0], step, effects);
    else {
      state.request = step;
      effects.push({ type: 'send', request: step });
    }
  }
  if (!state.isAutosaveSet && !state.request && canSave(state) && isDirty(state)) {
    setAutosave(state, state.saveError === null ? AUTOSAVE_MS : RETRY_MS, effects);
  }
}

/** The next request that a call needs, or whether it succeeded if it is done, or null if it has to wait. */
function nextStepOf(call: Call, state: Changing, effects: Effect[]): Request | boolean | null {
  const { draft, base, latest } = state;
  if (call.to === 'load') return { to: 'load' };
  if (!draft || !base || state.streamingContent !== null) return false;
  if (state.isUnsure) return { to: 'load', isCheck: true };
  if (call.to === 'resolve') {
    if (!latest) return true;
    // The words of the others are stored as a version first, so that the user can find them again.
    if (call.keepMine && state.keptRevision !== latest.revision) return { to: 'snapshot', base: latest };
    // Changing the document would break the syllable that is being composed.
    if (state.composed) return null;
    resolve(state, call.keepMine, effects);
    return true;
  }
  if (latest) return false;
  if (call.to === 'snapshot' && call.isOfSaved) {
    return state.keptRevision === base.revision || { to: 'snapshot', base };
  }
  if (isDirty(state) || (call.to === 'save' && call.isForced)) return nextSave(state, draft, base);
  if (call.to === 'save') return true;
  if (call.to === 'snapshot' || state.keptRevision !== base.revision) return { to: 'snapshot', base };
  // One more than expected is the version of the current state that was just stored.
  if (base.current_version > call.expectedVersion + 1) return false;
  return { to: 'restore', version: call.version, base };
}

/** A text that is sent again keeps the id of its first save. */
function nextSave(state: Changing, content: Node, base: Served): Request {
  const known = state.unanswered.find((sent) => sent.content.eq(content));
  const { editor, number } = state.lastSave;
  if (!known) state.lastSave = { editor, number: number + 1 };
  return { to: 'save', content, base, id: known?.id ?? state.lastSave };
}

function resolve(state: Changing, keepMine: boolean, effects: Effect[]): void {
  const { draft, base, latest } = state as { draft: Node; base: Served; latest: Served };
  const grewFrom = (findTakenSave({ base, unanswered: state.unanswered }, latest) ?? base).content;
  state.hasUserEditSinceSnapshot = true;
  show(state, merge(grewFrom, draft, latest.content, 'mine') as Node, effects);
  // As an undo step of its own, so that one undo brings back the user's words beside those of the others.
  if (!keepMine) show(state, latest.content, effects, true);
  Object.assign(state, { base: latest, latest: null, unanswered: [], isInConflict: false });
}

function waitsForAllEdits(call: Call): boolean {
  return call.to === 'snapshot' && !call.isOfSaved;
}

function finish(state: Changing, call: Call, isOk: boolean, effects: Effect[]): void {
  state.calls = state.calls.filter((other) => other !== call);
  effects.push({ type: 'finished', call, isOk });
}

function setAutosave(state: Changing, milliseconds: number, effects: Effect[]): void {
  state.isAutosaveSet = true;
  effects.push({ type: 'autosaveIn', milliseconds });
}
