import type { CanvasVersionContent, CanvasVersionListing } from '#shared/service-api/canvases.ts';
import type { CanvasService as CanvasRuns } from '../canvas-service.ts';

/** How a canvas stands in the page. What shows it reads this and nothing else. */
export interface CanvasViewState {
  /** What the editor is to show, in the canvas's one form; null until it is loaded. */
  readonly editingContent: string | null;
  /** Another value each time the editor has to begin anew with the content, its caret at the start. */
  readonly editorSyncRevision: number;
  /** What a run has written so far, while `saveStatus` is "streaming". */
  readonly streamingContent: string | null;
  readonly canvasMeta: { readonly title: string; readonly current_version: number } | null;
  readonly editable: boolean;
  readonly saveStatus: 'idle' | 'saving' | 'streaming' | 'error';
  readonly loadStatus: 'idle' | 'loading' | 'error';
  readonly snapshotStatus: 'idle' | 'saving' | 'error';
  readonly historyCommitRequest: HistoryCommitRequest | null;
  /** The conversation that can change it. */
  readonly conversationId: string | null;
  /** The service has not stored all that is in the editor. */
  readonly isDirty: boolean;
}

/** An edit of the agent, to be taken back in one step. */
export interface HistoryCommitRequest {
  readonly id: string;
  readonly beforeContent: string;
  readonly afterContent: string;
}

export interface CanvasDraftState {
  readonly isDirty: boolean;
  readonly hasUserEditSinceSnapshot: boolean;
  readonly snapshotStatus: CanvasViewState['snapshotStatus'];
  /** Somebody else changed the same place: nothing is saved until the user has chosen. */
  readonly conflict: boolean;
  readonly saveError: string | null;
}

/** Places in a canvas by which the service finds them in its own copy. Offsets count UTF-16 units. */
export type CanvasSelectionTarget =
  | { kind: 'block'; nid: number }
  | { kind: 'offset'; nid: number; start_offset: number; end_offset: number }
  | {
      kind: 'block_range';
      start: { nid: number; offset?: number };
      end: { nid: number; offset?: number };
    }
  | { kind: 'cell'; nid: number; row: number; col: number }
  | {
      kind: 'cell_range';
      nid: number;
      start_row: number;
      end_row: number;
      start_col?: number;
      end_col?: number;
    };

export interface RevisionSelection {
  selectedContent: string;
  targets: readonly CanvasSelectionTarget[];
  from: number;
  to: number;
}

/** Which side lost the ids of blocks, where a save was to bring them. */
export interface CanvasSaveDiagnostics {
  contentSource: 'stamped_html' | 'content' | 'submitted_content';
  responseHasStampedHtml: boolean;
  responseHasContent: boolean;
  submittedContentNidCount: number;
  rawResponseContentNidCount: number;
  responseContentNidCount: number;
  submittedContentNidElementSummary: string;
  rawResponseContentNidElementSummary: string;
  responseContentNidElementSummary: string;
}

export interface CanonicalSave {
  ok: boolean;
  /** The stored HTML with its ids. */
  content: string | null;
  /** The version that an export takes. */
  version: number | null;
  /** Edits that can't be saved before a conflict is resolved. */
  hasPendingEdits: boolean;
}

/** By which the canvases reach what an open editor holds. */
export interface EditorSnapshotProvider {
  getContent(): string;
  captureBaseline(content: string): void;
  isDirty(content: string): boolean;
}

interface Canvas {
  canvasId: number;
}

interface OwnCanvas extends Canvas {
  conversationId: string;
}

/** The one owner of the page's canvases: all that is loaded, saved and written into them goes through it. */
export interface CanvasService extends Omit<CanvasRuns, 'clearCanvas'> {
  openCanvas(
    canvas: OwnCanvas & { title?: string; normalizeSidebar?: boolean; syncMode?: 'load' },
  ): Promise<void>;
  saveCanvas(canvas: Canvas & { autosave?: boolean }): Promise<void>;
  saveCanvasWithCanonicalContent(canvas: Canvas): Promise<CanonicalSave>;
  /** Saves also without edits, for the service to give each block its id. */
  forceSaveCanvasWithCanonicalContent(
    canvas: Canvas,
  ): Promise<CanonicalSave & { diagnostics: CanvasSaveDiagnostics | null }>;
  prepareRevisionContext(
    request: Canvas & { selection: RevisionSelection },
  ): Promise<{ status: 'ok'; context: RevisionContext } | { status: 'save_failed' }>;
  resolveConflict(canvasId: number, keepMine: boolean): Promise<void>;
  registerEditorSnapshotProvider(canvasId: number, provider: EditorSnapshotProvider): () => void;
  getEditorContent(canvasId: number): string | null;
  captureEditorBaseline(canvasId: number): void;
  markDraftEdited(canvas: Canvas): void;
  updateDraftContent(draft: Canvas & { content: string }): void;
  clearHistoryCommitRequest(request: Canvas & { requestId: string }): void;
  /** False when something is not in a version yet. */
  snapshotCanvasVersion(canvas: Canvas): Promise<boolean>;
  restoreVersion(restore: OwnCanvas & { version: number; expectedVersion: number }): Promise<void>;
  /** Without an id: the canvas that is open. */
  clearCanvas(canvas?: Canvas): void;
}

/** Goes along with the next question. */
export interface RevisionContext {
  conversationId: string;
  title: string | null;
  selectedContent: string;
  [field: string]: unknown;
}

export interface CanvasApi {
  listVersions(conversationId: string, canvasId: number, before?: number): Promise<CanvasVersionListing>;
  getVersion(conversationId: string, canvasId: number, version: number): Promise<CanvasVersionContent>;
  exportCanvasPdf: ExportCanvas;
  exportCanvasDocx: ExportCanvas;
  exportCanvasMarkdown: ExportCanvas;
}

type ExportCanvas = (
  conversationId: string,
  canvasId: number,
  title: string,
  version: number | null,
) => Promise<void>;
