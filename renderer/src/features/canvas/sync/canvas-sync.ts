import type { Node } from '@tiptap/pm/model';
import type { SaveId } from '#shared/service-api/canvases.ts';
import { areAlike, hasSameContent, holdsNewWords } from './content.ts';
import { merge } from './merge.ts';

/** The canvas as the service had it at some time. */
export interface Served {
  readonly content: Node;
  readonly revision: number;
  readonly current_version: number;
  /** Only where the service names them. */
  readonly latest_saves?: SaveId[] | undefined;
}

export interface SentSave {
  readonly id: SaveId;
  readonly content: Node;
}

/** Typed in a page that ended before the service had it. */
export interface LeftText {
  readonly draft: Node;
  readonly base: Served;
  readonly unanswered: readonly SentSave[];
}

/** What somebody waits for. The same object comes back with `finished`. */
export type Call =
  | { to: 'load' }
  /** `isForced`: also without edits, for the ids that the service gives. */
  | { to: 'save'; isForced?: boolean }
  /** `isOfSaved`: of what is saved by now; more may have been typed since. */
  | { to: 'snapshot'; isOfSaved?: boolean }
  | { to: 'restore'; version: number; expectedVersion: number }
  /** Where both changed the same words: mine stay, or all becomes as the service has it. */
  | { to: 'resolve'; keepMine: boolean };

/** `base` has the revision and the version that the service compares with its own. */
export type Request =
  /** `isCheck`: to learn what became of a save that was never answered. */
  | { to: 'load'; isCheck?: boolean }
  | { to: 'save'; content: Node; base: Served; id: SaveId }
  | { to: 'snapshot'; base: Served }
  | { to: 'restore'; version: number; base: Served };

/**
 * One canvas in one page: what the editor holds (`draft`), what the service had when the two last agreed (`base`), and
 * what it has by now (`latest`).
 */
export interface CanvasSync {
  /** Null until the canvas is loaded. */
  readonly draft: Node | null;
  /** The whole list, table or paragraph in which a syllable is being composed. */
  readonly composed: Node | null;
  readonly base: Served | null;
  /** Newer than `base`, and not in the draft yet. */
  readonly latest: Served | null;
  /** Both sides changed the same words: somebody has to choose before anything is saved. */
  readonly isInConflict: boolean;
  /** Never more than one at a time. */
  readonly request: Request | null;
  readonly lastSave: SaveId;
  /** Sent for `base` without an answer. The service may have one of them, or get it yet. */
  readonly unanswered: readonly SentSave[];
  /** Since the last save that was not answered, the service has not said what it has. */
  readonly isUnsure: boolean;
  readonly calls: readonly Call[];
  readonly streamingContent: string | null;
  /** The last revision that was the agent's work. */
  readonly writtenRevision: number;
  /** The last change that came from the service, if it was a single one. */
  readonly joined: { revision: number; beforeContent: Node; afterContent: Node } | null;
  readonly hasUserEditSinceSnapshot: boolean;
  /** The last revision that is known to be in a version. */
  readonly keptRevision: number;
  readonly isAutosaveSet: boolean;
  readonly loadError: string | null;
  readonly saveError: string | null;
}

export type CanvasEvent =
  /** Whatever changed the editor's document, the effects below included; and when a composition ends. */
  | { type: 'changed'; draft: Node; composed: Node | null }
  /** `withLeftText` has found a place for it. */
  | ({ type: 'recovered' } & Recovered)
  | { type: 'called'; call: Call }
  | { type: 'autosaveDue' }
  | { type: 'answered'; request: Request; canvas: Served }
  /** The service has another state than the request was made for. */
  | { type: 'refused'; request: Request; canvas: Served }
  /** Also when no answer came in time. `isRejected`: the service answered that it did nothing. */
  | { type: 'failed'; request: Request; message: string; isRejected?: boolean }
  | { type: 'streamed'; delta: string }
  /** The agent has ended a text or changed a place. `before`: what others had written there until then. */
  | { type: 'written'; canvas: Served; before?: Served | undefined }
  | { type: 'streamAborted' }
  | { type: 'revert'; beforeContent: Node; afterContent: Node };

export type Effect =
  | { type: 'send'; request: Request }
  | { type: 'finished'; call: Call; isOk: boolean }
  /** Takes the place of an earlier one. */
  | { type: 'autosaveIn'; milliseconds: number }
  | { type: 'replaceDocumentSilently'; content: Node }
  /** One undo step. */
  | { type: 'applyHistoryCommit'; content: Node }
  | { type: 'startFromHistoryCommit'; beforeContent: Node; afterContent: Node };

const AUTOSAVE_MS = 3_000;
const RETRY_MS = 15_000;
/** Of a large text each copy counts. An older one can hardly arrive any more. */
const MOST_UNANSWERED = 5;

/** `editor` tells the saves of this page from those of others. */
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
  joined: null,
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
 * Goes on with what a page has left behind, beside what was typed here meanwhile. Null where that has to wait: nobody can
 * be asked to choose between three texts.
 */
export function withLeftText(state: CanvasSync, left: LeftText): Recovered | null {
  const { draft, base, latest, unanswered, composed, streamingContent } = state;
  if (!draft || !base || latest || composed || streamingContent !== null) return null;
  // Only then one of its saves can still arrive.
  const isOfSameRevision = left.base.revision === base.revision;
  const arrived = isOfSameRevision ? undefined : arrivedSave(left, base);
  const grown = merge((arrived ?? left.base).content, left.draft, base.content);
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
 * Decides everything for a canvas: the new state, and what is to be done at once, before the next event. Whatever is
 * new at the service goes the same way into the draft, place by place, whoever wrote it.
 */
export function next(before: CanvasSync, event: CanvasEvent): [CanvasSync, Effect[]] {
  const state: Changing = { ...before };
  const effects: Effect[] = [];
  if ('request' in event) takeEnd(state, event, effects);
  else take(state, event, effects);
  // Typing alone gives nothing to join.
  if (!isHeld(state) && (state.latest || event.type !== 'changed')) join(state, effects);
  proceed(state, effects);
  return [state, effects];
}

type End = Extract<CanvasEvent, { request: Request }>;

/** Until the answer to what was sent, nobody knows what new content of the service grew from. */
function isHeld({ request, streamingContent }: CanvasSync): boolean {
  return (request !== null && request.to !== 'load') || streamingContent !== null;
}

function canSave(state: CanvasSync): boolean {
  return state.draft !== null && !state.latest && state.streamingContent === null;
}

function take(state: Changing, event: Exclude<CanvasEvent, End>, effects: Effect[]): void {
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
      // Only a load says which save the agent's text grew from.
      if (state.unanswered.length && !event.canvas.latest_saves) {
        state.calls = [...state.calls, { to: 'load' }];
        return;
      }
      if (event.before) {
        learn(state, { ...event.before, latest_saves: event.canvas.latest_saves });
        if (!isHeld(state)) join(state, effects);
      }
      learn(state, event.canvas);
      return;
    case 'streamAborted':
      if (state.streamingContent === null) return;
      state.streamingContent = null;
      state.calls = [...state.calls, { to: 'load' }];
      return;
    case 'revert':
      if (!draft) return;
      state.hasUserEditSinceSnapshot = true;
      // What somebody wrote since then stays.
      show(state, merge(event.afterContent, event.beforeContent, draft, 'theirs') as Node, effects, true);
  }
}

function takeEnd(state: Changing, event: End, effects: Effect[]): void {
  const { request, type } = event;
  if (request !== state.request) return;
  state.request = null;
  const isLoad = request.to === 'load' && !request.isCheck;
  if (type === 'failed') {
    if (isLoad) state.loadError = event.message;
    else state.saveError = event.message;
    if (request.to === 'save' && !event.isRejected) doubt(state, request);
    for (const call of state.calls) finish(state, call, false, effects);
    return;
  }
  const { canvas } = event;
  // The service is there again.
  if (isLoad && state.saveError !== null && isDirty(state)) setAutosave(state, AUTOSAVE_MS, effects);
  if (isLoad) state.loadError = null;
  else state.saveError = null;
  if (request.to === 'load' || type === 'refused') state.isUnsure = false;
  if (type === 'answered' && request.to === 'save') {
    // Typing has gone on: what was sent gets its ids there as well.
    show(state, merge(request.content, state.draft as Node, canvas.content, 'mine') as Node, effects);
    if (canvas.revision !== state.base?.revision) state.unanswered = [];
    state.base = canvas;
    if (state.latest && state.latest.revision <= canvas.revision) state.latest = null;
  } else if (hasGoneBack(state, event)) {
    // What the service has lost stands in the draft, and is saved anew.
    Object.assign(state, { base: canvas, latest: null, unanswered: [], isInConflict: false });
  } else learn(state, canvas, type === 'refused');
  if (type === 'answered' && request.to === 'snapshot') {
    state.keptRevision = canvas.revision;
    state.hasUserEditSinceSnapshot = isDirty(state);
  }
  const [call] = state.calls;
  if (!call || call.to !== request.to || isUntilAllIsKept(call)) return;
  if (type === 'answered' || call.to === 'restore') finish(state, call, type === 'answered', effects);
}

function doubt(state: Changing, { id, content }: Extract<Request, { to: 'save' }>): void {
  const others = state.unanswered.filter(
    (sent) => sent.id.number !== id.number || sent.id.editor !== id.editor,
  );
  state.unanswered = [...others, { id, content }].slice(-MOST_UNANSWERED);
  state.isUnsure = true;
  state.latest = null;
}

/** To a backup. Only what the agent wrote during a load is newer than its answer as well. */
function hasGoneBack(
  { base, writtenRevision }: CanvasSync,
  { type, canvas }: Exclude<End, { type: 'failed' }>,
) {
  if (!base || canvas.revision >= base.revision) return false;
  return type === 'refused' || base.revision !== writtenRevision;
}

function learn(state: Changing, canvas: Served, isRefusal = false): void {
  const { revision, current_version } = canvas;
  const known = state.latest ?? (isRefusal ? null : state.base);
  if (!known || revision > known.revision) state.latest = canvas;
  else if (state.latest?.revision === revision) state.latest = { ...state.latest, current_version };
  else if (state.base?.revision === revision) {
    const latest_saves = canvas.latest_saves ?? state.base.latest_saves;
    state.base = { ...state.base, current_version, latest_saves };
  }
}

/** Brings what is new at the service into the draft, unless both changed the same words. */
function join(state: Changing, effects: Effect[]): void {
  const { draft, latest, base } = state;
  if (latest && draft && base) {
    const arrived = arrivedSave({ base, unanswered: state.unanswered }, latest);
    const afterContent = merge(arrived?.content ?? base.content, draft, latest.content);
    state.isInConflict = !afterContent;
    if (!afterContent) return;
    const { composed } = state;
    if (composed && !afterContent.children.some((block) => hasSameContent(block, composed))) return;
    // Only what the agent wrote is there to undo and to revert, and it can't be told from what others wrote before it.
    const isOneRevision = latest.revision === base.revision + (arrived ? 2 : 1);
    show(state, afterContent, effects, isOneRevision && latest.revision === state.writtenRevision);
    if (isOneRevision && !hasSameContent(draft, afterContent)) {
      state.joined = { revision: latest.revision, beforeContent: draft, afterContent };
    }
  } else if (latest) {
    state.draft = latest.content;
    effects.push({ type: 'replaceDocumentSilently', content: latest.content });
  }
  if (latest) Object.assign(state, { base: latest, latest: null, unanswered: [] });
  else if (draft && base) show(state, merge(base.content, draft, base.content) as Node, effects);
  startReview(state, effects);
}

/** Of the saves without an answer the one from which the others went on. */
function arrivedSave(
  { base, unanswered }: Pick<LeftText, 'base' | 'unanswered'>,
  { content, latest_saves }: Served,
): SentSave | undefined {
  return unanswered.findLast((sent) =>
    latest_saves
      ? latest_saves.some(({ editor, number }) => editor === sent.id.editor && number === sent.id.number)
      : holdsNewWords(base.content, sent.content, content),
  );
}

/** Only of what the agent changed: not of a text that came from another window. */
function startReview(state: Changing, effects: Effect[]): void {
  const { joined, writtenRevision } = state;
  if (joined?.revision !== writtenRevision) return;
  const { beforeContent, afterContent } = joined;
  effects.push({ type: 'startFromHistoryCommit', beforeContent, afterContent });
  state.joined = null;
}

function show(state: Changing, content: Node, effects: Effect[], isUndoStep = false): void {
  const before = state.draft as Node;
  state.draft = content;
  if (isUndoStep && !hasSameContent(before, content)) effects.push({ type: 'applyHistoryCommit', content });
  else if (!before.eq(content)) effects.push({ type: 'replaceDocumentSilently', content });
}

/** Does the next thing that somebody waits for, and sees to it that edits are saved some day. */
function proceed(state: Changing, effects: Effect[]): void {
  const isKept = !isDirty(state) && !state.hasUserEditSinceSnapshot;
  for (const call of state.calls) if (isUntilAllIsKept(call) && isKept) finish(state, call, true, effects);
  while (!state.request && state.calls[0]) {
    const step = stepTowards(state.calls[0], state, effects);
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

/** The request that a call needs next, or how it ends; null while it has to wait. */
function stepTowards(call: Call, state: Changing, effects: Effect[]): Request | boolean | null {
  const { draft, base, latest } = state;
  if (call.to === 'load') return { to: 'load' };
  if (!draft || !base || state.streamingContent !== null) return false;
  if (state.isUnsure) return { to: 'load', isCheck: true };
  if (call.to === 'resolve') {
    if (!latest) return true;
    // What the others wrote can be found again.
    if (call.keepMine && state.keptRevision !== latest.revision) return { to: 'snapshot', base: latest };
    // Nothing changes under a syllable that is being composed.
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
  // One more than expected is the version that was just kept.
  if (base.current_version > call.expectedVersion + 1) return false;
  return { to: 'restore', version: call.version, base };
}

/** The same text sent again is the same save. */
function nextSave(state: Changing, content: Node, base: Served): Request {
  const known = state.unanswered.find((sent) => sent.content.eq(content));
  const { editor, number } = state.lastSave;
  if (!known) state.lastSave = { editor, number: number + 1 };
  return { to: 'save', content, base, id: known?.id ?? state.lastSave };
}

function resolve(state: Changing, keepMine: boolean, effects: Effect[]): void {
  const { draft, base, latest } = state as { draft: Node; base: Served; latest: Served };
  const grewFrom = (arrivedSave({ base, unanswered: state.unanswered }, latest) ?? base).content;
  state.hasUserEditSinceSnapshot = true;
  show(state, merge(grewFrom, draft, latest.content, 'mine') as Node, effects);
  // One undo brings back what was typed here, and takes nothing from the others.
  if (!keepMine) show(state, latest.content, effects, true);
  Object.assign(state, { base: latest, latest: null, unanswered: [], isInConflict: false });
}

function isUntilAllIsKept(call: Call): boolean {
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
