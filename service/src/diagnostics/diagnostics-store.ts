import { randomUUID } from 'node:crypto';
import { stat } from 'node:fs/promises';
import type { CompleteUploadRequest, PresignRequest } from '#shared/service-api/diagnostics.ts';
import type { Database } from '../storage/database.ts';
import type { StoredFiles } from '../storage/stored-files.ts';

export interface DiagnosticsUpload {
  uploadKind: PresignRequest['uploadKind'];
  /** Where its files lie on disk. */
  folder: string;
  isComplete: boolean;
}

/** The diagnostics that users send, and the requests for them. */
export class DiagnosticsStore {
  readonly #sql: Database['sql'];
  readonly #files: StoredFiles;

  constructor({ sql }: Database, files: StoredFiles) {
    this.#sql = sql;
    this.#files = files;
  }

  request(accountId: number): void {
    this.#sql.run`insert into diagnostics_requests (account_id) values (${accountId}) on conflict do nothing`;
  }

  isRequested(accountId: number): boolean {
    return !!this.#sql.get`select 1 from diagnostics_requests where account_id = ${accountId}`;
  }

  announce(accountId: number, { uploadKind, files }: PresignRequest): string {
    const prefix = `${uploadKind}-${randomUUID()}`;
    this.#sql.run`
      insert into diagnostics_uploads (prefix, account_id, kind, files)
      values (${prefix}, ${accountId}, ${uploadKind}, ${JSON.stringify(files)})`;
    return prefix;
  }

  /** Answers what is wrong with the upload, if anything is. */
  async complete(accountId: number, request: CompleteUploadRequest): Promise<string | undefined> {
    const { uploadKind, uploadPrefix } = request;
    const upload = this.#sql.get`
      select files from diagnostics_uploads
      where prefix = ${uploadPrefix} and account_id = ${accountId} and kind = ${uploadKind}`;
    if (!upload) return 'no such upload';
    for (const { name, bytes } of JSON.parse(upload.files as string) as PresignRequest['files']) {
      const stored = await stat(this.#files.diagnostics(`${uploadPrefix}/${name}`)).catch(() => undefined);
      if (stored?.size !== bytes) return `${name} has not arrived whole`;
    }
    this.#sql.run`update diagnostics_uploads set is_complete = 1 where prefix = ${uploadPrefix}`;
    if (uploadKind === 'manual')
      this.#sql.run`delete from diagnostics_requests where account_id = ${accountId}`;
    return undefined;
  }

  uploads(): DiagnosticsUpload[] {
    const rows = this.#sql.all`select prefix, kind, is_complete from diagnostics_uploads order by rowid`;
    return rows.map(({ prefix, kind, is_complete }) => ({
      uploadKind: kind as DiagnosticsUpload['uploadKind'],
      folder: this.#files.diagnostics(prefix as string),
      isComplete: is_complete === 1,
    }));
  }
}
