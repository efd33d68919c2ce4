import type { Node } from '@tiptap/pm/model';
import type { Change } from './changes.ts';
import { areAlike, hasSameContent } from './content.ts';
import { areApart, merge } from './merge.ts';

/** The canvas as the service had it at some time. */
export interface Served {
  readonly content: Node;
  readonly revision: number;
  readonly current_version: number;
}

/** What somebody waits for. The same object comes back with `finished`. */
export type Call =
  /** `isWritten`: what is new comes from the agent. */
  | { to: 'load'; isWritten?: boolean }
  /** `isForced`: also without edits, for the ids that the service gives. */
  | { to: 'save'; isForced?: boolean }
  | { to: 'snapshot' }
  | { to: 'restore'; version: number; expectedVersion: number };

/** `base` has the revision and the version that the service compares with its own. */
export type Request =
  | { to: 'load' }
  | { to: 'save' | 'snapshot'; content: Node; base: Served }
  | { to: 'restore'; version: number; base: Served };

/**
 * One canvas in one page: what the editor holds (`draft`), what the service had when the two last agreed (`base`), and
 * what it has by now (`latest`).
 */
export interface CanvasSync {
  /** Null until the canvas is loaded. */
  readonly draft: Node | null;
  /** The block in which a syllable is being composed. */
  readonly composed: Node | null;
  readonly base: Served | null;
  /** Newer than `base`, and not in the draft yet. */
  readonly latest: Served | null;
  /** Both sides changed the same place: somebody has to choose before anything is saved. */
  readonly isInConflict: boolean;
  /** Never more than one at a time. */
  readonly request: Request | null;
  /** What was sent without an answer. The service may have it, or get it yet. */
  readonly unanswered: readonly Node[];
  readonly calls: readonly Call[];
  readonly streamingContent: string | null;
  /** The last revision that was the agent's work. */
  readonly writtenRevision: number;
  /** The last change that came from the service, and between which revisions. */
  readonly joined: { after: number; upTo: number; beforeContent: Node; afterContent: Node } | null;
  readonly hasUserEditSinceSnapshot: boolean;
  readonly isAutosaveSet: boolean;
  readonly loadError: string | null;
  readonly saveError: string | null;
}

export type CanvasEvent =
  /** Whatever changed the editor's document, the effects below included; and when a composition ends. */
  | { type: 'changed'; draft: Node; composed: Node | null }
  /** Typed in a page that ended before the service had it. */
  | { type: 'recovered'; draft: Node; base: Served; unanswered: readonly Node[] }
  | { type: 'called'; call: Call }
  | { type: 'autosaveDue' }
  | { type: 'answered'; request: Request; canvas: Served }
  /** The service has another state than the request was made for. */
  | { type: 'refused'; request: Request; canvas: Served }
  /** Also when no answer came in time. `isRejected`: the service answered that it did nothing. */
  | { type: 'failed'; request: Request; message: string; isRejected?: boolean }
  | { type: 'streamed'; delta: string }
  /** The agent has ended a text or changed a place. */
  | { type: 'written'; canvas: Served }
  | { type: 'streamAborted' }
  | { type: 'resolveConflict'; keepMine: boolean }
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

export const unopened: CanvasSync = {
  draft: null,
  composed: null,
  base: null,
  latest: null,
  isInConflict: false,
  request: null,
  unanswered: [],
  calls: [],
  streamingContent: null,
  writtenRevision: 0,
  joined: null,
  hasUserEditSinceSnapshot: false,
  isAutosaveSet: false,
  loadError: null,
  saveError: null,
};

export function isDirty({ draft, base }: CanvasSync): boolean {
  return draft !== null && base !== null && !areAlike(draft, base.content);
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
  const { draft, base, latest } = state;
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
      if (draft) show(state, event.draft, effects);
      else effects.push({ type: 'replaceDocumentSilently', content: event.draft });
      Object.assign(state, { draft: event.draft, base: event.base, unanswered: event.unanswered });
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
      learn(state, event.canvas);
      return;
    case 'streamAborted':
      if (state.streamingContent === null) return;
      state.streamingContent = null;
      state.calls = [...state.calls, { to: 'load' }];
      return;
    case 'resolveConflict': {
      if (!draft || !base || !latest || !state.isInConflict || isHeld(state)) return;
      state.hasUserEditSinceSnapshot = true;
      // Where the last save may have arrived, nobody knows what the others changed.
      const grewFrom = originOf(state) ?? latest.content;
      const content = event.keepMine ? merge(grewFrom, draft, latest.content, always) : latest.content;
      show(state, content as Node, effects);
      Object.assign(state, { base: latest, latest: null, unanswered: [], isInConflict: false });
      return;
    }
    case 'revert':
      if (!draft) return;
      state.hasUserEditSinceSnapshot = true;
      // Only what stands in the agent's own places goes with them.
      show(state, merge(event.afterContent, event.beforeContent, draft, isInPlace) as Node, effects);
  }
}

function takeEnd(state: Changing, event: End, effects: Effect[]): void {
  const { request, type } = event;
  if (request !== state.request) return;
  state.request = null;
  if (type === 'failed') {
    if (request.to === 'load') state.loadError = event.message;
    else state.saveError = event.message;
    if (request.to === 'save' && !event.isRejected) {
      const others = state.unanswered.filter((sent) => !sent.eq(request.content));
      state.unanswered = [...others, request.content];
    }
    for (const call of state.calls) finish(state, call, false, effects);
    return;
  }
  const { canvas } = event;
  if (request.to === 'load') state.loadError = null;
  else state.saveError = null;
  if (type === 'answered' && request.to === 'save') {
    state.base = canvas;
    state.unanswered = [];
    if (state.latest && state.latest.revision <= canvas.revision) state.latest = null;
  } else if (hasGoneBack(state, event)) {
    // What the service has lost stands in the draft, and is saved anew.
    Object.assign(state, { base: canvas, latest: null, isInConflict: false });
  } else learn(state, canvas, type === 'refused');
  if (request.to === 'load' && state.calls.some((call) => call.to === 'load' && call.isWritten)) {
    state.writtenRevision = canvas.revision;
  }
  if (type === 'answered' && request.to === 'snapshot') state.hasUserEditSinceSnapshot = isDirty(state);
  // A snapshot is over when there is nothing left to keep.
  const [call] = state.calls;
  if (!call || call.to !== request.to || call.to === 'snapshot') return;
  if (type === 'answered' || call.to === 'restore') finish(state, call, type === 'answered', effects);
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
  else if (state.base?.revision === revision) state.base = { ...state.base, current_version };
}

/** Brings what is new at the service into the draft, unless both changed the same place. */
function join(state: Changing, effects: Effect[]): void {
  const { draft, latest, base } = state;
  if (latest && draft && base) {
    const grewFrom = isDirty(state) ? originOf(state) : base.content;
    const afterContent = grewFrom && merge(grewFrom, draft, latest.content);
    state.isInConflict = !afterContent;
    if (!afterContent) return;
    if (state.composed && !holds(afterContent, state.composed)) return;
    show(state, afterContent, effects);
    if (!hasSameContent(draft, afterContent)) {
      state.joined = {
        after: base.revision,
        upTo: latest.revision,
        beforeContent: draft,
        afterContent,
      };
    }
  } else if (latest) {
    state.draft = latest.content;
    effects.push({ type: 'replaceDocumentSilently', content: latest.content });
  }
  if (latest) Object.assign(state, { base: latest, latest: null, unanswered: [] });
  else if (draft && base) show(state, merge(base.content, draft, base.content) as Node, effects);
  startReview(state, effects);
}

/**
 * From what others went on: from a text that was sent without an answer if all that it changed stands in theirs, from
 * the one before if nothing does. Null where nobody can tell.
 */
function originOf({ base, latest, unanswered }: CanvasSync): Node | null {
  if (!base || !latest) return null;
  const theirs = latest.content;
  const arrived = unanswered.findLast((sent) => {
    const merged = merge(base.content, sent, theirs);
    return merged && areAlike(merged, theirs);
  });
  if (arrived) return arrived;
  return unanswered.every((sent) => areApart(base.content, sent, theirs)) ? base.content : null;
}

/** Only of what the agent changed: not of a text that came from another window. */
function startReview(state: Changing, effects: Effect[]): void {
  const { joined, writtenRevision } = state;
  if (!joined || writtenRevision <= joined.after || writtenRevision > joined.upTo) return;
  const { beforeContent, afterContent } = joined;
  effects.push({ type: 'startFromHistoryCommit', beforeContent, afterContent });
  state.joined = null;
}

function holds(document: Node, block: Node): boolean {
  let isThere = false;
  document.descendants((node) => {
    isThere ||= node.isTextblock && hasSameContent(node, block);
    return !isThere && !node.isTextblock;
  });
  return isThere;
}

function show(state: Changing, content: Node, effects: Effect[]): void {
  const before = state.draft as Node;
  state.draft = content;
  if (!hasSameContent(before, content)) effects.push({ type: 'applyHistoryCommit', content });
  else if (!before.eq(content)) effects.push({ type: 'replaceDocumentSilently', content });
}

/** Does the next thing that somebody waits for, and sees to it that edits are saved some day. */
function proceed(state: Changing, effects: Effect[]): void {
  const isKept = !isDirty(state) && !state.hasUserEditSinceSnapshot;
  for (const call of state.calls) if (call.to === 'snapshot' && isKept) finish(state, call, true, effects);
  while (!state.request && state.calls[0]) {
    const step = stepTowards(state.calls[0], state);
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

/** The request that a call needs next, or how it ends. */
function stepTowards(call: Call, state: CanvasSync): Request | boolean {
  const { draft, base } = state;
  if (call.to === 'load') return { to: 'load' };
  if (!draft || !base || !canSave(state)) return false;
  if (isDirty(state) || (call.to === 'save' && call.isForced)) return { to: 'save', content: draft, base };
  if (call.to === 'save') return true;
  if (call.to === 'snapshot' || state.hasUserEditSinceSnapshot) {
    return { to: 'snapshot', content: draft, base };
  }
  // One more than expected is the version that was just kept.
  if (base.current_version > call.expectedVersion + 1) return false;
  return { to: 'restore', version: call.version, base };
}

function finish(state: Changing, call: Call, isOk: boolean, effects: Effect[]): void {
  state.calls = state.calls.filter((other) => other !== call);
  effects.push({ type: 'finished', call, isOk });
}

function setAutosave(state: Changing, milliseconds: number, effects: Effect[]): void {
  state.isAutosaveSet = true;
  effects.push({ type: 'autosaveIn', milliseconds });
}

const always = () => true;
const isInPlace = (change: Change) => change.isInPlace;
