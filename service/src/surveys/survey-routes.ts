import { Hono } from 'hono';
import { SurveyListing, SurveyRequest } from '#shared/service-api/surveys.ts';
import type { Sessions } from '../accounts/sessions.ts';
import { signedIn } from '../accounts/signed-in.ts';
import { reply, replyEmpty } from '../http/reply.ts';
import { readBody } from '../http/requests.ts';
import type { Database } from '../storage/database.ts';

export function surveyRoutes({ sql }: Database, sessions: Sessions) {
  return new Hono()
    .get('/users/survey', signedIn(sessions), (c) => {
      const row = sql.get`select count(*) as total_count from surveys where account_id = ${c.var.accountId}`;
      return reply(c, SurveyListing, { total_count: row?.total_count as number });
    })

    .post('/users/survey', signedIn(sessions), async (c) => {
      const { survey_subject_text, survey_selections } = await readBody(c, SurveyRequest);
      sql.run`
        insert into surveys (account_id, subject, selections, answered_at)
        values (${c.var.accountId}, ${survey_subject_text}, ${JSON.stringify(survey_selections)},
          ${new Date().toISOString()})`;
      return replyEmpty(c);
    });
}
