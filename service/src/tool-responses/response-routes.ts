import { Hono } from 'hono';
import { HTTPException } from 'hono/http-exception';
import { ResponsePiece } from '#shared/service-api/conversations.ts';
import type { Sessions } from '../accounts/sessions.ts';
import { signedIn } from '../accounts/signed-in.ts';
import type { ConversationStore } from '../conversations/conversation-store.ts';
import { reply } from '../http/reply.ts';
import { idParam } from '../http/requests.ts';
import type { ResponseStore } from './response-store.ts';

interface Needs {
  sessions: Sessions;
  conversations: ConversationStore;
  responses: ResponseStore;
}

export function responseRoutes({ sessions, conversations, responses }: Needs) {
  return new Hono().get('/core/tool-responses/:call/:piece', signedIn(sessions), (c) => {
    const piece = responses.piece(c.req.param('call'), idParam(c, 'piece'));
    if (!piece) throw new HTTPException(404, { message: 'No such response' });
    conversations.assertOwn(c.var.accountId, piece.conversation_id);
    return reply(c, ResponsePiece, { text: piece.text });
  });
}
