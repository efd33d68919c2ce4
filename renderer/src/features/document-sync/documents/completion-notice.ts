import i18next from 'i18next';
import { isLocalSyncingAtom } from '#renderer/features/project/documents.ts';
import { projectIdAtom } from '#renderer/features/project/project.ts';
import { pageStore } from '#renderer/shared/page-store.ts';
import { TimeSlices } from '#shared/async/time-slices.ts';
import type { ProjectDocument } from '#shared/ipc/namespaces/doc-sync.ts';
import { logSync, warnSync } from '../sync-log.ts';
import { matchDocuments } from './match-documents.ts';
import { getProcessingNotificationSetting } from './notification-setting.ts';

const CHECK_DELAY_MS = 5000;
const source = 'notification_preflight';

/** Tells people who do something else meanwhile that the last of their documents has been read. */
export class CompletionNotice {
  /** Documents that were being processed in the last update. */
  #processingIds: ReadonlySet<number> = new Set();
  /** Documents whose completion was noticed already, so that each is announced only once. */
  readonly #finishedIds = new Set<number>();
  /** Documents that were completed since the last notification. */
  #readyIds = new Set<number>();
  /** Whether the folder was scanned again after the last of them was completed. */
  #isVerified = false;
  #timer: ReturnType<typeof setTimeout> | undefined;
  /** Replaced when another folder is opened, which discards the results of the former one. */
  #folder = {};

  reset(): void {
    clearTimeout(this.#timer);
    this.#folder = {};
    this.#processingIds = new Set();
    this.#forgetReady();
  }

  /** `formerIds` were being processed in updates that were skipped. */
  async observe(documents: Iterable<ProjectDocument>, formerIds: ReadonlySet<number>): Promise<void> {
    const folder = this.#folder;
    const slices = new TimeSlices();
    const processingIds = new Set<number>();
    const newIds: number[] = [];
    for (const { documentId, status } of documents) {
      if (status === 'PROCESSING') processingIds.add(documentId);
      if (status === 'COMPLETED' && !this.#finishedIds.has(documentId)) {
        this.#finishedIds.add(documentId);
        if (this.#processingIds.has(documentId) || formerIds.has(documentId)) newIds.push(documentId);
      }
      if (slices.isOver) await slices.next();
    }
    if (folder !== this.#folder) return;
    this.#processingIds = processingIds;
    if (newIds.length === 0) return;
    for (const id of newIds) this.#readyIds.add(id);
    this.#isVerified = false;
    const { hasPendingWork, hasFailed } = await this.#matchReady();
    if (folder !== this.#folder) return;
    logSync('renderer-map', 'document_processing_completion_detected', {
      completedCandidateCount: this.#readyIds.size,
      hasPendingWork,
      hasFailed,
      source: 'document_update_transition',
    });
    this.#checkLater();
  }

  #checkLater(): void {
    clearTimeout(this.#timer);
    this.#timer = setTimeout(() => void this.#check(), CHECK_DELAY_MS);
  }

  async #check(): Promise<void> {
    const folder = this.#folder;
    const { hasPendingWork, hasFailed } = await this.#matchReady();
    if (folder !== this.#folder) return;
    const finish = (result: string) =>
      logSync('renderer-map', 'document_processing_completion_verify_finished', {
        completedCandidateCount: this.#readyIds.size,
        hasPendingWork,
        hasFailed,
        result,
        source,
      });

    if (this.#readyIds.size === 0) {
      finish('no_candidates');
    } else if (pageStore.get(isLocalSyncingAtom)) {
      this.#checkLater();
    } else if (!this.#isVerified) {
      await this.#verify();
      if (folder === this.#folder) this.#checkLater();
    } else if (hasFailed) {
      finish('failed');
      this.#forgetReady();
    } else if (hasPendingWork) {
      finish('pending');
      this.#checkLater();
    } else {
      finish(notify() ? 'notified' : 'notification_suppressed');
      this.#forgetReady();
    }
  }

  /** Scans the folder again, since new changes mean that processing is not complete. */
  async #verify(): Promise<void> {
    const projectId = pageStore.get(projectIdAtom);
    if (projectId === null) return;
    this.#isVerified = true;
    const completedCandidateCount = this.#readyIds.size;
    const request = { source: 'processing_completed', mode: 'changed_only' } as const;
    logSync('renderer-map', 'document_processing_completion_verify_started', {
      completedCandidateCount,
      source,
    });
    logSync('renderer-map', 'document_refresh_requested', { ...request, method: 'refresh' });
    const folder = this.#folder;
    const result = await window.torvan.docSync.refresh(projectId, request);
    if (result.ok || folder !== this.#folder) return;
    this.#isVerified = false;
    const payload = { completedCandidateCount, source };
    warnSync('renderer-map', 'document_processing_completion_verify_failed', payload, result.error);
  }

  /** Removes documents whose files are gone from the ready ones. */
  async #matchReady() {
    const readyIds = [...this.#readyIds];
    const { completedIds, ...match } = await matchDocuments();
    const gone = match.matchedDocumentCount > 0 ? readyIds.filter((id) => !completedIds.has(id)) : [];
    for (const id of gone) this.#readyIds.delete(id);
    return match;
  }

  #forgetReady(): void {
    this.#readyIds = new Set();
    this.#isVerified = false;
  }
}

/** Answers whether the user wants to hear of it. */
function notify(): boolean {
  const setting = getProcessingNotificationSetting();
  if (setting === 'off' || (setting === 'unfocused' && document.hasFocus())) return false;
  const title = i18next.t('project:documentProcessingComplete');
  void window.torvan.app.showNotification(title, i18next.t('project:documentProcessingCompleteBody'));
  return true;
}
