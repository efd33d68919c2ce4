import { mkdir, mkdtempDisposable, rename, rm } from 'node:fs/promises';
import { dirname, join } from 'node:path';

/** Paths of stored files. Files are written under a temporary name first, so they are always complete. */
export class StoredFiles {
  readonly #folder: string;
  readonly #temporary: string;

  constructor(dataFolder: string) {
    this.#folder = dataFolder;
    this.#temporary = join(dataFolder, 'temporary');
  }

  /** Deletes unfinished files of an earlier run. */
  async open(): Promise<void> {
    await rm(this.#temporary, { recursive: true, force: true });
    await mkdir(this.#temporary, { recursive: true });
  }

  document(id: number): string {
    return join(this.#folder, 'documents', `${id}`, 'original');
  }

  renderedPdf(id: number): string {
    return join(this.#folder, 'documents', `${id}`, 'rendered.pdf');
  }

  /** The picture of one of its pages, as a PNG file. */
  pagePicture(documentId: number, pageNumber: number): string {
    return join(this.#folder, 'documents', `${documentId}`, `page-${pageNumber}.png`);
  }

  image(id: string): string {
    return join(this.#folder, 'images', id);
  }

  /** The folder of all artifacts of a conversation. */
  artifacts(conversationId: number): string {
    return join(this.#folder, 'artifacts', `${conversationId}`);
  }

  /** The folder of one artifact: the file, its content and its preview. */
  artifact({ conversation_id, id }: { conversation_id: number; id: number }): string {
    return join(this.artifacts(conversation_id), `${id}`);
  }

  diagnostics(objectKey: string): string {
    return join(this.#folder, 'diagnostics', objectKey);
  }

  /** A temporary folder. It is deleted with `await using`, or at the next start after a crash. */
  workFolder(): Promise<AsyncDisposable & { path: string }> {
    return mkdtempDisposable(join(this.#temporary, 'work-'));
  }

  async keep(temporaryPath: string, path: string): Promise<void> {
    await mkdir(dirname(path), { recursive: true });
    await rename(temporaryPath, path);
  }
}
