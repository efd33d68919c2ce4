import type { Editor } from '@tiptap/core';
import type { CanvasContext } from '#renderer/features/composer/composer.ts';
import type { CanvasSelectionTarget } from '#shared/service-api/canvases.ts';
import type { CanvasEvents } from '../canvas-service.ts';
import type { CanvasChange } from './canvas-session.ts';

/** How a canvas stands in the page. What shows it reads this and nothing else. */
export interface CanvasViewState {
  readonly canvasId: number;
  /** The conversation that can change it. */
  readonly conversationId: string;
  /** Lives as long as the canvas is open, whether or not a pane shows it. */
  readonly editor: Editor;
  readonly title: string;
  /** Of the state that was last kept to go back to; null until the canvas is loaded. */
  readonly currentVersion: number | null;
  /** There is something to show. */
  readonly isLoaded: boolean;
  /** Not while a run writes it. */
  readonly editable: boolean;
  readonly saveStatus: 'idle' | 'saving' | 'streaming' | 'error';
  readonly loadStatus: 'idle' | 'loading' | 'error';
  readonly snapshotStatus: 'idle' | 'saving' | 'error';
  /** The service has not stored all that is in the editor. */
  readonly isDirty: boolean;
  readonly hasUserEditSinceSnapshot: boolean;
  /** Somebody else changed the same words: nothing is saved until the user has chosen. */
  readonly conflict: boolean;
  readonly saveError: string | null;
  /** What the agent has changed, until its user is done with it. */
  readonly review: CanvasChange | null;
}

export interface RevisionSelection {
  selectedContent: string;
  targets: readonly CanvasSelectionTarget[];
  from: number;
  to: number;
}

export interface CanonicalSave {
  ok: boolean;
  /** With `forExport` it holds what was saved. */
  version: number | null;
  /** Edits that can't be saved before a conflict is resolved. */
  hasPendingEdits: boolean;
}

interface Canvas {
  canvasId: number;
}

interface OwnCanvas extends Canvas {
  conversationId: string;
}

/**
 * The one owner of the page's canvases: all that is loaded, saved and written into them goes through it. It holds
 * their editors as well, so that nothing has to be handed over when a pane shows another tab.
 */
export interface CanvasService extends CanvasEvents {
  /** Opens the canvas, or loads its latest version if it is open. */
  loadCanvas(canvas: OwnCanvas): Promise<boolean>;
  saveCanvas(canvas: Canvas): Promise<boolean>;
  /**
   * Saves now. `isForced`: also without edits, for the service to give each block its id. `forExport`: and keeps what
   * was saved as a version.
   */
  saveCanvasWithCanonicalContent(
    canvas: Canvas & { isForced?: boolean; forExport?: boolean },
  ): Promise<CanonicalSave>;
  prepareRevisionContext(
    request: Canvas & { selection: RevisionSelection },
  ): Promise<{ status: 'ok'; context: CanvasContext } | { status: 'save_failed' }>;
  /** Keeps my words or takes the others' where both changed the same ones. False if that could not be done. */
  resolveConflict(canvasId: number, keepMine: boolean): Promise<boolean>;
  /** Takes back what the agent changed, and leaves what was written elsewhere since. */
  revertReview(canvas: Canvas): void;
  endReview(canvas: Canvas): void;
  getEditorContent(canvasId: number): string | null;
  /** False when something is not in a version yet. */
  snapshotCanvasVersion(canvas: Canvas): Promise<boolean>;
  restoreVersion(restore: OwnCanvas & { version: number; expectedVersion: number }): Promise<void>;
  /** Without an id: the canvas that is open. */
  clearCanvas(canvas?: Canvas): void;
}
