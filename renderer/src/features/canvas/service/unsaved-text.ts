import { createStore } from 'idb-keyval';
import { type RecordKeeper, StoredRecordKeeper } from '#renderer/shared/account/page-records.ts';
import type { CanvasState, SaveId } from '#shared/service-api/canvases.ts';
import { fromCompactJson, toCompactJson } from './compact-json.ts';

/** Text of a canvas that the service has not stored yet. */
export interface UnsavedText {
  draft: string;
  /** The service's state on which the draft is based. */
  base: CanvasState;
  /** Saves that got no answer. The service may have taken one of them. */
  unanswered: readonly { id: SaveId; content: string }[];
}

/** Stores the unsaved text of one editor; null once the service has everything. */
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
