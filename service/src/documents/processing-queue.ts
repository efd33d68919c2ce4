import { areaLog } from '#shared/log/area-log.ts';
import type { AnswerThreads } from '../answers/answer-threads.ts';
import type { ServiceSettings } from '../settings/service-settings.ts';
import type { FullDisk } from '../storage/full-disk.ts';
import type { StoredFiles } from '../storage/stored-files.ts';
import type { DocumentReader } from './document-reader.ts';
import type { DocumentStore, StoredDocument } from './document-store.ts';

const log = areaLog('DOCUMENTS');

interface Needs {
  documents: DocumentStore;
  files: StoredFiles;
  reader: DocumentReader;
  index: AnswerThreads;
  settings: ServiceSettings;
  disk: FullDisk;
  print(line: string): void;
}

/**
 * Takes every uploaded document to COMPLETED or FAILED, several at a time. Every other one is the latest: a file that was
 * just changed need not wait for the hundred thousand of a new folder.
 */
export class ProcessingQueue {
  readonly #needs: Needs;
  readonly #closing = new AbortController();
  readonly #waiting: number[];
  readonly #lanes = new Set<Promise<void>>();
  #isLatestNext = false;

  /** Starts with what an earlier run did not finish. */
  constructor(needs: Needs) {
    this.#needs = needs;
    this.#waiting = needs.documents.unfinished();
    this.#openLanes();
  }

  add(documentId: number): void {
    this.#waiting.push(documentId);
    this.#openLanes();
  }

  /** Whatever is not done yet goes on at the next start. */
  async close(): Promise<void> {
    this.#closing.abort();
    await Promise.all(this.#lanes);
  }

  #openLanes(): void {
    while (this.#waiting.length > 0 && this.#lanes.size < this.#needs.settings.processingWorkers) {
      const lane = this.#runLane().finally(() => this.#lanes.delete(lane));
      this.#lanes.add(lane);
    }
  }

  async #runLane(): Promise<void> {
    while (!this.#closing.signal.aborted) {
      const id = this.#isLatestNext ? this.#waiting.pop() : this.#waiting.shift();
      if (id === undefined) return;
      this.#isLatestNext = !this.#isLatestNext;
      await this.#process(id).catch((error) => this.#putOff(id, error));
    }
  }

  /** Others have their turn first: a smaller document may still find room. */
  async #putOff(id: number, reason: unknown): Promise<void> {
    if (this.#closing.signal.aborted) return;
    if (!this.#needs.disk.isReasonOf(reason)) {
      log.error(`Document ${id} waits for the next start:`, reason);
      return;
    }
    this.#waiting.splice(Math.floor(this.#waiting.length / 2), 0, id);
    await this.#needs.disk.pause(this.#closing.signal).catch(() => {});
  }

  async #process(id: number): Promise<void> {
    const { documents, files, reader, index, disk, print } = this.#needs;
    const { filename, content_type: contentType } = documents.byId(id) as StoredDocument;
    try {
      await using work = await files.workFolder();
      const file = { path: files.document(id), filename, contentType, workDir: work.path };
      const { entry, renderedPdf, remark } = await reader.read(file, this.#closing.signal);
      if (!entry) {
        print(`${filename} could not be read: ${remark?.error_key}`);
        documents.markFailed(id, remark);
        return;
      }
      if (renderedPdf) await files.keep(renderedPdf, files.renderedPdf(id));
      await index.add(id, entry);
      documents.markCompleted(id, renderedPdf !== undefined, remark);
    } catch (error) {
      if (this.#closing.signal.aborted || disk.isReasonOf(error)) throw error;
      print(`${filename} could not be read: ${error}`);
      documents.markFailed(id);
    }
  }
}
