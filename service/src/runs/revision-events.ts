import { setTimeout as delay } from 'node:timers/promises';
import type { LanguageCode } from '#shared/i18n/language.ts';
import type { Canvas, CanvasContext } from '#shared/service-api/canvases.ts';
import type { CanvasStore } from '../canvases/canvas-store.ts';
import { CanvasDocument } from '../canvases/document/canvas-document.ts';
import { findPlace, type Place, signatureOf } from '../canvases/document/place.ts';
import type { Revision } from '../canvases/revising/read-revision.ts';
import { addAfter, revisePlace } from '../canvases/revising/revise-place.ts';
import { revisionTexts } from '../canvases/revising/texts.ts';
import type { ServiceSettings } from '../settings/service-settings.ts';
import type { Said, Turn } from './turn.ts';

export interface RevisionNeeds {
  canvases: CanvasStore;
  settings: ServiceSettings;
}

/** So many words' time a model would take to write the change. */
const WORDS = 20;

/** Changes a place in a canvas. What people write in other places meanwhile stays. */
export async function* revisionEvents(
  { canvases, settings }: RevisionNeeds,
  { taskId }: Turn,
  {
    context,
    revision,
    language,
    findQuotes,
  }: {
    context: CanvasContext;
    revision: Revision;
    language: LanguageCode;
    /** Yields what the documents say about something, and answers the quotes. */
    findQuotes(about: string): AsyncGenerator<Said, string[]>;
  },
  signal: AbortSignal,
): AsyncGenerator<Said> {
  const { canvas_id } = context;
  const texts = revisionTexts[language];
  const current = () => canvases.byId(canvas_id) as Canvas;
  const told = (canvas: Canvas): Said => ({
    type: 'canvas_revise',
    canvas_id,
    mode: 'patch',
    content: canvas.content,
    revision: canvas.revision,
    version: canvas.current_version,
  });
  const earlier = canvases.revisionOf(taskId);
  if (earlier !== undefined) {
    yield told(current());
    return yield earlier;
  }

  const detail = current().title;
  const activity = { type: 'activity', id: 'revision', tool: 'revise_canvas', detail } as const;
  yield { ...activity, status: 'running' };
  const fail = function* (text: string, event?: Said): Generator<Said> {
    yield { ...activity, status: 'failed' };
    if (event) yield event;
    yield text;
  };
  const conflict: Said = { type: 'canvas_revise_error', code: 'conflict' };

  const read = findPlace(new CanvasDocument(current().content), context);
  if (read === 'changed') return yield* fail(texts.changed, conflict);
  if (read === 'missing') {
    const { content: _, ...gone } = told(current()) as Extract<Said, { type: 'canvas_revise' }>;
    return yield* fail(texts.missing, { ...gone, out_of_range: true });
  }
  const seen = signatureOf(read);
  const quotes = revision.kind === 'add' ? yield* findQuotes(revision.about) : [];
  if (revision.kind === 'add' && quotes.length === 0) return yield* fail(texts.nothingFound);
  await delay(WORDS * settings.wordDelayMs, undefined, { signal });

  // Written into the canvas as it stands by now, where the place still reads as it did.
  const canvas = new CanvasDocument(current().content);
  const place = findPlace(canvas, context);
  if (typeof place === 'string' || signatureOf(place) !== seen) return yield* fail(texts.changed, conflict);
  const hindrance = revise(canvas, place, revision, quotes);
  if (hindrance) return yield* fail(texts[hindrance]);
  const answer = texts.done(revision);
  const revised = canvases.revise(canvas_id, canvas.html, taskId, answer);
  yield { ...activity, status: 'completed' };
  yield told(revised);
  yield answer;
}

function revise(canvas: CanvasDocument, place: Place, revision: Revision, quotes: readonly string[]) {
  if (revision.kind === 'write') return addAfter(canvas, place, [revision.text]);
  if (revision.kind !== 'add') return revisePlace(canvas, place, revision);
  return addAfter(canvas, place, quotes);
}
