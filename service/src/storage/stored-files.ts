import { mkdir, mkdtempDisposable, rename, rm } from 'node:fs/promises';
import { dirname, join } from 'node:path';

/** Where files lie on disk. Each is written elsewhere first, so it is whole or not there. */
export class StoredFiles {
  readonly #folder: string;
  readonly #temporary: string;

  constructor(dataFolder: string) {
    this.#folder = dataFolder;
    this.#temporary = join(dataFolder, 'temporary');
  }

  /** Forgets what an earlier run left half done. */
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

  image(id: string): string {
    return join(this.#folder, 'images', id);
  }

  /** The folder of all files that a conversation's runs made. */
  artifacts(conversationId: number): string {
    return join(this.#folder, 'artifacts', `${conversationId}`);
  }

  /** A folder, too: the file, its content and its preview. */
  artifact({ conversation_id, id }: { conversation_id: number; id: number }): string {
    return join(this.artifacts(conversation_id), `${id}`);
  }

  diagnostics(objectKey: string): string {
    return join(this.#folder, 'diagnostics', objectKey);
  }

  /** An empty folder that goes with its owner's scope, or else at the next start. */
  workFolder(): Promise<AsyncDisposable & { path: string }> {
    return mkdtempDisposable(join(this.#temporary, 'work-'));
  }

  async keep(temporaryPath: string, path: string): Promise<void> {
    await mkdir(dirname(path), { recursive: true });
    await rename(temporaryPath, path);
  }
}
