import { comparableName } from '#shared/documents/names.ts';
import type { DocumentRemark, ServerDocument, UploadTicketRequest } from '#shared/service-api/documents.ts';
import type { DocumentList } from '../answers/types.ts';
import { kindOf } from '../processing/document-kinds.ts';
import type { Database } from '../storage/database.ts';

export interface StoredDocument {
  id: number;
  md5_hash: string;
  filename: string;
  content_type: string;
  status: ServerDocument['status'];
  has_rendered_pdf: 0 | 1;
}

/** One document per account and content, whichever projects and paths it lies in. */
export class DocumentStore {
  readonly #sql: Database['sql'];

  constructor({ sql }: Database) {
    this.#sql = sql;
  }

  byId(id: number): StoredDocument | undefined {
    return this.#sql.get<StoredDocument>`select * from documents where id = ${id}`;
  }

  inProject(projectId: number): ServerDocument[] {
    const documents = this.#sql.all<ServerDocument>`
      select id as document_id, md5_hash, status from project_documents join documents on id = document_id
      where project_id = ${projectId} order by id`;
    const rows = this.#sql.all<{ document_id: number; remark: string }>`
      select document_id, remark from document_remarks join project_documents using (document_id)
      where project_id = ${projectId} and remark <> 'null'`;
    const remarks = new Map(rows.map((row) => [row.document_id, JSON.parse(row.remark) as DocumentRemark]));
    for (const document of documents) {
      const remark = remarks.get(document.document_id);
      if (remark) document.remark = remark;
    }
    return documents;
  }

  findInProject(projectId: number, id: number): StoredDocument | undefined {
    return this.#sql.get<StoredDocument>`
      select documents.* from project_documents join documents on id = document_id
      where project_id = ${projectId} and id = ${id}`;
  }

  /** Which file of the project the document was, and which version of that. Unknown for what came long ago. */
  originIn(projectId: number, id: number): { file_path: string; revision: number } | undefined {
    return this.#sql.get<{ file_path: string; revision: number }>`
      select file_path, (
        select count(*) from file_versions as earlier
        where earlier.project_id = latest.project_id and earlier.file_path = latest.file_path
          and earlier.rowid <= latest.rowid) as revision
      from file_versions as latest where document_id = ${id} and project_id = ${projectId}
      order by rowid desc limit 1`;
  }

  /** The content's document, created when it is new, as part of the project. */
  link(accountId: number, ticket: UploadTicketRequest): StoredDocument & { isNewTry: boolean } {
    const { project_id, md5_hash, content_type, file_path } = ticket;
    // Some systems take the letters of names apart, which nobody does who types them.
    const filename = comparableName(ticket.filename);
    this.#sql.run`
      insert into documents (account_id, md5_hash, filename, content_type)
      values (${accountId}, ${md5_hash}, ${filename}, ${content_type}) on conflict do nothing`;
    const document = this.#sql.get<StoredDocument>`
      select * from documents where account_id = ${accountId} and md5_hash = ${md5_hash}` as StoredDocument;
    this.#sql.run`
      insert into project_documents (project_id, document_id) values (${project_id}, ${document.id})
      on conflict do nothing`;
    this.#sql.run`
      insert into file_versions (project_id, file_path, document_id)
      values (${project_id}, ${file_path}, ${document.id}) on conflict do nothing`;

    // What could not be read may have had the wrong name.
    const kind = kindOf(filename, content_type);
    const isNewTry =
      document.status === 'FAILED' && !!kind && kind !== kindOf(document.filename, document.content_type);
    if (!isNewTry) return { ...document, isNewTry };
    this.#sql.run`
      update documents set status = 'PROCESSING', filename = ${filename}, content_type = ${content_type}
      where id = ${document.id}`;
    return { ...document, status: 'PROCESSING', isNewTry };
  }

  /** Lets questions use the documents with these contents, and no others of the project. */
  activate(projectId: number, hashes: readonly string[]): void {
    this.#sql.run`
      update project_documents set is_active = document_id in (
        select id from documents where md5_hash in (select value from json_each(${JSON.stringify(hashes)})))
      where project_id = ${projectId}`;
    this.#forgetEmpty(projectId);
  }

  withdraw(projectId: number, hashes: readonly string[]): void {
    this.#sql.run`
      update project_documents set is_active = 0 where project_id = ${projectId} and document_id in (
        select id from documents where md5_hash in (select value from json_each(${JSON.stringify(hashes)})))`;
    this.#forgetEmpty(projectId);
  }

  /** Those that questions may not use and that hold nothing yet: their files have gone before they came. */
  #forgetEmpty(projectId: number): void {
    this.#sql.run`
      delete from project_documents where project_id = ${projectId} and is_active = 0 and document_id in (
        select id from documents where status in ('PENDING', 'FAILED'))`;
  }

  /** The documents that questions may use: all of the project, or those that were named. */
  readable(projectId: number, named: readonly number[] = []): DocumentList {
    // Few are not read yet, so that it is quicker to leave these out than to look at each.
    return this.#sql.get`
      select json_group_array(document_id) as ids from project_documents
      where project_id = ${projectId} and is_active = 1
        and document_id not in (select id from documents where status <> 'COMPLETED')
        and (${named.length} = 0 or document_id in (select value from json_each(${JSON.stringify(named)})))`
      ?.ids as DocumentList;
  }

  /** All of the project that have been read, whether questions may use them or not. */
  read(projectId: number): DocumentList {
    return this.#sql.get`
      select json_group_array(document_id) as ids from project_documents
      where project_id = ${projectId} and document_id not in (select id from documents where status <> 'COMPLETED')`
      ?.ids as DocumentList;
  }

  /** Whether questions may use only some of the project, such as those of one group. */
  isLimited(projectId: number): boolean {
    return !!this.#sql.get`
      select 1 from project_documents join documents on documents.id = document_id
      where project_id = ${projectId} and is_active = 0 and status = 'COMPLETED' limit 1`;
  }

  hashesOf(ids: readonly number[]): string[] {
    const rows = this.#sql.all<{ md5_hash: string }>`
      select md5_hash from json_each(${JSON.stringify(ids)}) as wanted join documents on documents.id = wanted.value
      order by wanted.key`;
    return rows.map(({ md5_hash }) => md5_hash);
  }

  /** How many of them are not read yet. */
  countUnread(projectId: number, named: readonly number[] = []): number {
    return this.#sql.get`
      select count(*) as count from documents cross join project_documents on id = document_id
      where status <> 'COMPLETED' and status <> 'FAILED' and project_id = ${projectId} and is_active = 1
        and (${named.length} = 0 or id in (select value from json_each(${JSON.stringify(named)})))`
      ?.count as number;
  }

  /** Has all documents read once more, as they were uploaded. */
  readAgain(): void {
    this.#sql.run`update documents set status = 'PROCESSING' where status = 'COMPLETED'`;
  }

  /** Uploaded, but not read to the end yet, or given up by an earlier version, which kept no reasons. */
  unfinished(): number[] {
    this.#sql.run`
      update documents set status = 'PROCESSING'
      where status = 'FAILED' and id not in (select document_id from document_remarks)`;
    const rows = this.#sql.all`select id from documents where status = 'PROCESSING' order by id`;
    return rows.map(({ id }) => id as number);
  }

  /** False unless it could not be read. */
  markForNewTry(id: number): boolean {
    const { changes } = this.#sql.run`
      update documents set status = 'PROCESSING' where id = ${id} and status = 'FAILED'`;
    return changes === 1;
  }

  /** False when the document was there already. */
  markUploaded(id: number, projectId: number): boolean {
    // The project may have been told meanwhile that there is no such file.
    this.#sql.run`
      insert into project_documents (project_id, document_id) values (${projectId}, ${id})
      on conflict do nothing`;
    const { changes } = this.#sql.run`
      update documents set status = 'PROCESSING' where id = ${id} and status = 'PENDING'`;
    return changes === 1;
  }

  markFailed(id: number, remark: DocumentRemark | null = null): void {
    this.#setRemark(id, remark);
    this.#sql.run`update documents set status = 'FAILED' where id = ${id}`;
  }

  markCompleted(id: number, hasRenderedPdf: boolean, remark?: DocumentRemark): void {
    this.#setRemark(id, remark);
    this.#sql.run`
      update documents set status = 'COMPLETED', has_rendered_pdf = ${hasRenderedPdf ? 1 : 0} where id = ${id}`;
  }

  /** Null says that there is no reason to tell. */
  #setRemark(id: number, remark: DocumentRemark | null | undefined): void {
    this.#sql.run`delete from document_remarks where document_id = ${id}`;
    if (remark === undefined) return;
    this.#sql
      .run`insert into document_remarks (document_id, remark) values (${id}, ${JSON.stringify(remark)})`;
  }
}
