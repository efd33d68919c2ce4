import type { Canvas, CanvasVersion, CanvasVersionContent, SaveId } from '#shared/service-api/canvases.ts';
import type { Database } from '../storage/database.ts';
import { stampNodeIds } from './node-ids.ts';

const PAGE = 20;
/**
 * The last saves of this many editors are remembered, so that people can come back with unsaved text after others have
 * worked on the canvas.
 */
const REMEMBERED_EDITORS = 100;

export class CanvasStore {
  readonly #database: Database;

  constructor(database: Database) {
    this.#database = database;
  }

  /** Creates an empty canvas for a run to write. A run that is started again gets the same canvas. */
  begin(conversationId: number, taskId: string, title: string): number {
    const { sql } = this.#database;
    const begun = sql.get`select canvas_id from canvases where task_id = ${taskId}`;
    const row =
      begun ??
      sql.get`
        insert into canvases (conversation_id, task_id, title, updated_at)
        values (${conversationId}, ${taskId}, ${title}, ${new Date().toISOString()})
        returning canvas_id`;
    return row?.canvas_id as number;
  }

  byId(id: number): Canvas | undefined {
    return this.#database.sql.get<Canvas>`select * from canvases where canvas_id = ${id}`;
  }

  /** The one that the conversation was about last. */
  latestOf(conversationId: number): number | undefined {
    const row = this.#database.sql.get`
      select canvas_id from canvases where conversation_id = ${conversationId} and content <> ''
      order by updated_at desc limit 1`;
    return row?.canvas_id as number | undefined;
  }

  /** Saves what an editor has sent, and remembers the id of the save. */
  take(id: number, html: string, saveId?: SaveId): Canvas {
    return this.#database.transaction(() => {
      const { sql } = this.#database;
      if (saveId) {
        const { editor, number } = saveId;
        sql.run`insert into canvas_saves (canvas_id, editor, number) values (${id}, ${editor}, ${number})`;
        sql.run`
          delete from canvas_saves where canvas_id = ${id} and id not in (
            select id from canvas_saves where canvas_id = ${id} order by id desc limit ${REMEMBERED_EDITORS})`;
      }
      return this.save(id, html);
    });
  }

  latestSaves(id: number): SaveId[] {
    return this.#database.sql.all<SaveId>`
      select editor, number from canvas_saves where canvas_id = ${id} order by id desc`;
  }

  /** Returns the canvas after the save. */
  save(id: number, html: string): Canvas {
    const { sql } = this.#database;
    const known = sql.get<{ last_id: number }>`select last_id from canvas_node_ids where canvas_id = ${id}`;
    const { content, lastId } = stampNodeIds(html, known?.last_id);
    sql.run`insert or replace into canvas_node_ids values (${id}, ${lastId})`;
    sql.run`
      update canvases set content = ${content}, revision = revision + 1, updated_at = ${new Date().toISOString()}
      where canvas_id = ${id} and content <> ${content}`;
    return this.byId(id) as Canvas;
  }

  /** Saves what a run has written. What people wrote there before is kept as a version. */
  write(id: number, html: string, source: 'ai' | 'ai_mirror'): Canvas {
    return this.#database.transaction(() => this.#write(id, html, source));
  }

  /** Saves a revision by a run, and remembers the run's answer about it. */
  revise(id: number, html: string, taskId: string, answer: string): Canvas {
    return this.#database.transaction(() => {
      this.#database.sql.run`insert into canvas_revisions values (${taskId}, ${id}, ${answer})`;
      return this.#write(id, html, 'ai');
    });
  }

  /** The answer that a run has given about its revision, if it got that far before it was interrupted. */
  revisionOf(taskId: string): string | undefined {
    const row = this.#database.sql.get`select answer from canvas_revisions where task_id = ${taskId}`;
    return row?.answer as string | undefined;
  }

  /** Stores the content as a version, unless it is one already, and returns the version's number. */
  keepVersion(id: number, source: CanvasVersion['source']): number {
    return this.#database.transaction(() => this.#keepVersion(id, source));
  }

  /** Restores a version. The content before that is kept as a version, too. */
  restore(id: number, { version, content }: CanvasVersionContent): void {
    this.#database.transaction(() => {
      this.#keepVersion(id, 'user');
      this.save(id, content);
      this.#addVersion(id, 'restore', version);
    });
  }

  #write(id: number, html: string, source: 'ai' | 'ai_mirror'): Canvas {
    if (this.byId(id)?.content) this.#keepVersion(id, 'user');
    this.save(id, html);
    this.#keepVersion(id, source);
    return this.byId(id) as Canvas;
  }

  #keepVersion(id: number, source: CanvasVersion['source']): number {
    const { content, current_version } = this.byId(id) as Canvas;
    if (this.version(id, current_version)?.content === content) return current_version;
    return this.#addVersion(id, source, null);
  }

  #addVersion(id: number, source: CanvasVersion['source'], restoredFrom: number | null): number {
    const { sql } = this.#database;
    const { title, content, current_version } = this.byId(id) as Canvas;
    const version = current_version + 1;
    sql.run`
      insert into canvas_versions (canvas_id, version, source, title, content, created_at, restored_from)
      values (${id}, ${version}, ${source}, ${title}, ${content}, ${new Date().toISOString()}, ${restoredFrom})`;
    sql.run`update canvases set current_version = ${version} where canvas_id = ${id}`;
    return version;
  }

  /** Newest first. */
  versions(id: number, before: number): { versions: CanvasVersion[]; next_before?: number } {
    const rows = this.#database.sql.all`
      select * from canvas_versions where canvas_id = ${id} and version < ${before}
      order by version desc limit ${PAGE + 1}`;
    const versions = rows.slice(0, PAGE).map(toVersion);
    return { versions, next_before: rows.length > PAGE ? versions.at(-1)?.version : undefined };
  }

  version(id: number, version: number): CanvasVersionContent | undefined {
    const row = this.#database.sql.get`
      select * from canvas_versions where canvas_id = ${id} and version = ${version}`;
    return row && toVersion(row);
  }
}

function toVersion(row: Record<string, unknown>): CanvasVersionContent {
  const { version, content, restored_from } = row as {
    version: number;
    content: string;
    restored_from: number | null;
  };
  return {
    ...(row as CanvasVersionContent),
    previous_version: version > 1 ? version - 1 : null,
    char_count: content.replace(/<[^>]*>/g, '').length,
    restored_from: restored_from ?? undefined,
  };
}
