import { Hono } from 'hono';
import { HTTPException } from 'hono/http-exception';
import { FeedbackListing, FeedbackRequest } from '#shared/service-api/feedback.ts';
import type { Sessions } from '../accounts/sessions.ts';
import { signedIn } from '../accounts/signed-in.ts';
import { reply, replyEmpty } from '../http/reply.ts';
import { idParam, readBody } from '../http/requests.ts';
import type { ConversationStore } from './conversation-store.ts';
import type { FeedbackStore } from './feedback-store.ts';

interface Needs {
  sessions: Sessions;
  conversations: ConversationStore;
  feedback: FeedbackStore;
}

export function feedbackRoutes({ sessions, conversations, feedback }: Needs) {
  return new Hono()
    .get('/core/conversations/:conversation/feedback', signedIn(sessions), (c) => {
      const id = idParam(c, 'conversation');
      conversations.assertOwn(c.var.accountId, id);
      return reply(c, FeedbackListing, { feedback: feedback.inConversation(id) });
    })

    .put('/core/conversations/:conversation/feedback/:message', signedIn(sessions), async (c) => {
      const id = idParam(c, 'conversation');
      conversations.assertOwn(c.var.accountId, id);
      const isSet = feedback.set(id, idParam(c, 'message'), await readBody(c, FeedbackRequest));
      if (!isSet) throw new HTTPException(404, { message: 'No such answer' });
      return replyEmpty(c);
    });
}
