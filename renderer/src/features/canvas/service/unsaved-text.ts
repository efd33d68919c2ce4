import { createStore } from 'idb-keyval';
import { type RecordKeeper, StoredRecordKeeper } from '#renderer/shared/account/page-records.ts';
import type { CanvasState, SaveId } from '#shared/service-api/canvases.ts';
import { fromCompactJson, toCompactJson } from './compact-json.ts';

/** What was typed into a canvas and the service does not have yet. */
export interface UnsavedText {
  draft: string;
  /** What the service had when editor and service last agreed. */
  base: CanvasState;
  /** Sent without an answer: the service may have it. */
  unanswered: readonly { id: SaveId; content: string }[];
}

/** Where one editor leaves its unsaved text; null once the service has everything. */
export type UnsavedTextKeeper = RecordKeeper<UnsavedText>;

const unsavedTexts = {
  store: createStore('canvases', 'unsaved-texts'),
  toText: toCompactJson,
  fromText: (text: string) => fromCompactJson(text) as UnsavedText,
};

export class StoredTextKeeper extends StoredRecordKeeper<UnsavedText> {
  constructor(canvasId: number) {
    super(unsavedTexts, `canvas:${canvasId}`);
  }
}
