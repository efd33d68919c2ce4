import { HTTPException } from 'hono/http-exception';
import type {
  Citation,
  Conversation,
  ConversationListing,
  Message,
  MoveConversationRequest,
} from '#shared/service-api/conversations.ts';
import type { Database } from '../storage/database.ts';
import { subjectOf } from './tags.ts';

type Listed = ConversationListing['conversations'][number];

const TITLE_LENGTH = 60;

export class ConversationStore {
  readonly #database: Database;
  readonly #sql: Database['sql'];

  constructor(database: Database) {
    this.#database = database;
    this.#sql = database.sql;
  }

  /** Newest first; below what has changed since, the order that was made by hand. */
  inProject(projectId: number): ConversationListing {
    const rows = this.#sql.all<Omit<Listed, 'canvases'>>`
      select id, title, updated_at from conversations left join conversation_places on conversation_id = id
      where project_id = ${projectId}
      order by place is not null, place, updated_at desc, id desc`;
    const canvases = this.#sql.all<Listed['canvases'][number] & { conversation_id: number }>`
      select canvases.* from canvases join conversations on conversations.id = conversation_id
      where project_id = ${projectId} order by canvas_id`;
    const byConversation = Map.groupBy(canvases, ({ conversation_id }) => conversation_id);
    return { conversations: rows.map((row) => ({ ...row, canvases: byConversation.get(row.id) ?? [] })) };
  }

  create(projectId: number, title = ''): number {
    const row = this.#sql.get`
      insert into conversations (project_id, title, updated_at)
      values (${projectId}, ${title}, ${new Date().toISOString()})
      returning id`;
    return row?.id as number;
  }

  /** Other people's conversations are not there. */
  assertOwn(accountId: number, id: number): void {
    const row = this.#sql.get`
      select 1 from conversations join projects on projects.id = project_id
      where conversations.id = ${id} and account_id = ${accountId}`;
    if (!row) throw new HTTPException(404, { message: 'No such conversation' });
  }

  titleOf(id: number): string {
    return this.#sql.get`select title from conversations where id = ${id}`?.title as string;
  }

  projectOf(id: number): number {
    return this.#sql.get`select project_id from conversations where id = ${id}`?.project_id as number;
  }

  ownerOf(id: number): number {
    const row = this.#sql.get`
      select account_id from conversations join projects on projects.id = project_id
      where conversations.id = ${id}`;
    return row?.account_id as number;
  }

  /** Whether it was asked here already, as a question or as an addition to one. */
  holds(id: number, questionId: string): boolean {
    const row = this.#sql.get`
      select 1 from messages where conversation_id = ${id} and (
        message ->> '$.question_id' = ${questionId} or exists (
          select 1 from json_each(message, '$.additions') where value ->> '$.question_id' = ${questionId}))`;
    return row !== undefined;
  }

  read(id: number): Conversation {
    const messages = this.#sql.all`select message from messages where conversation_id = ${id} order by id`;
    return {
      id,
      title: this.titleOf(id),
      messages: messages.map(({ message }) => JSON.parse(message as string)),
    };
  }

  /** What a reference in one of the answers leads to. */
  citation(id: number, refId: string): Citation | undefined {
    const row = this.#sql.get`
      select result.value as citation
      from messages, json_each(message, '$.search_results') as result
      where conversation_id = ${id} and result.value ->> 'ref_id' = ${refId}`;
    return row && JSON.parse(row.citation as string);
  }

  rename(id: number, title: string): void {
    this.#sql.run`update conversations set title = ${title} where id = ${id}`;
  }

  /** Puts a conversation before or after another one of its project. */
  move(id: number, { target_id: target, position }: MoveConversationRequest): void {
    const others = this.inProject(this.projectOf(id)).conversations.flatMap((each) =>
      each.id === id ? [] : each.id,
    );
    if (!others.includes(target)) throw new HTTPException(404, { message: 'No such conversation' });
    const order = others.toSpliced(others.indexOf(target) + (position === 'after' ? 1 : 0), 0, id);
    this.#database.transaction(() => {
      for (const [place, each] of order.entries())
        this.#sql.run`insert or replace into conversation_places values (${each}, ${place})`;
    });
  }

  delete(id: number): void {
    this.#sql.run`delete from conversations where id = ${id}`;
  }

  /** A conversation without a title takes it from its first message. */
  add(id: number, message: Message): void {
    const title = subjectOf(message.content).slice(0, TITLE_LENGTH);
    this.#sql.run`insert into messages (conversation_id, message) values (${id}, ${JSON.stringify(message)})`;
    this.#sql.run`
      update conversations set updated_at = ${new Date().toISOString()}, title = iif(title = '', ${title}, title)
      where id = ${id}`;
    this.#sql.run`delete from conversation_places where conversation_id = ${id}`;
  }
}
