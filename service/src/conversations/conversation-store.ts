import { HTTPException } from 'hono/http-exception';
import type { Conversation, ConversationListing, Message } from '#shared/service-api/conversations.ts';
import type { Database } from '../storage/database.ts';

type Listed = ConversationListing['conversations'][number];

const TITLE_LENGTH = 60;

export class ConversationStore {
  readonly #sql: Database['sql'];

  constructor({ sql }: Database) {
    this.#sql = sql;
  }

  /** Newest first. */
  inProject(projectId: number): ConversationListing {
    const rows = this.#sql.all<Omit<Listed, 'canvases'>>`
      select id, title, updated_at from conversations where project_id = ${projectId}
      order by updated_at desc, id desc`;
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

  projectOf(id: number): number {
    return this.#sql.get`select project_id from conversations where id = ${id}`?.project_id as number;
  }

  read(id: number): Conversation {
    const row = this.#sql.get`select title from conversations where id = ${id}`;
    const messages = this.#sql.all`select message from messages where conversation_id = ${id} order by id`;
    return {
      id,
      title: row?.title as string,
      messages: messages.map(({ message }) => JSON.parse(message as string)),
    };
  }

  rename(id: number, title: string): void {
    this.#sql.run`update conversations set title = ${title} where id = ${id}`;
  }

  delete(id: number): void {
    this.#sql.run`delete from conversations where id = ${id}`;
  }

  /** A conversation without a title takes it from its first message. */
  add(id: number, message: Message): void {
    const title = message.content.split('\n', 1)[0]?.slice(0, TITLE_LENGTH) ?? '';
    this.#sql.run`insert into messages (conversation_id, message) values (${id}, ${JSON.stringify(message)})`;
    this.#sql.run`
      update conversations set updated_at = ${new Date().toISOString()}, title = iif(title = '', ${title}, title)
      where id = ${id}`;
  }
}
