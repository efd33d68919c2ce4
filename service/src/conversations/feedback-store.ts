import type { AnswerFeedback, FeedbackRequest } from '#shared/service-api/feedback.ts';
import type { Database } from '../storage/database.ts';

/** What people think of answers. It goes with the conversation. */
export class FeedbackStore {
  readonly #sql: Database['sql'];

  constructor({ sql }: Database) {
    this.#sql = sql;
  }

  inConversation(id: number): AnswerFeedback[] {
    const rows = this.#sql.all<{
      message: number;
      rating: AnswerFeedback['rating'];
      report: string | null;
    }>`
      select place as message, rating, report from message_feedback
      join (select id, row_number() over (order by id) - 1 as place from messages where conversation_id = ${id})
        on id = message_id
      order by place`;
    return rows.map(({ report, ...row }) => ({ ...row, ...(report && { report: JSON.parse(report) }) }));
  }

  /** False where there is no such answer. */
  set(conversationId: number, message: number, { rating, report }: FeedbackRequest): boolean {
    const { changes } = this.#sql.run`
      insert into message_feedback (message_id, rating, report)
      select id, ${rating}, ${report ? JSON.stringify(report) : null} from (
        select id, message from messages where conversation_id = ${conversationId}
        order by id limit 1 offset ${message})
      where message ->> 'role' = 'assistant'
      on conflict do update set rating = excluded.rating, report = coalesce(excluded.report, report)`;
    return changes === 1;
  }
}
