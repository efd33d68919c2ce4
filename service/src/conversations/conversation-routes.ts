import { Hono } from 'hono';
import {
  Conversation,
  ConversationListing,
  CreateConversationAnswer,
  CreateConversationRequest,
  MoveConversationRequest,
  RenameConversationRequest,
} from '#shared/service-api/conversations.ts';
import type { Sessions } from '../accounts/sessions.ts';
import { signedIn } from '../accounts/signed-in.ts';
import { reply, replyEmpty } from '../http/reply.ts';
import { idParam, readBody } from '../http/requests.ts';
import type { ProjectStore } from '../projects/project-store.ts';
import type { ConversationStore } from './conversation-store.ts';

interface Needs {
  sessions: Sessions;
  projects: ProjectStore;
  conversations: ConversationStore;
  runs: { endIn(conversationId: number): Promise<void> };
  artifacts: { deleteIn(conversationId: number): Promise<void> };
}

export function conversationRoutes({ sessions, projects, conversations, runs, artifacts }: Needs) {
  return new Hono()
    .get('/core/conversations', signedIn(sessions), (c) => {
      const projectId = Number(c.req.query('project_id'));
      projects.assertOwn(c.var.accountId, projectId);
      return reply(c, ConversationListing, conversations.inProject(projectId));
    })

    .post('/core/conversations', signedIn(sessions), async (c) => {
      const { project_id } = await readBody(c, CreateConversationRequest);
      projects.assertOwn(c.var.accountId, project_id);
      return reply(c, CreateConversationAnswer, { id: conversations.create(project_id) });
    })

    .get('/core/conversations/:conversation', signedIn(sessions), (c) => {
      const id = idParam(c, 'conversation');
      conversations.assertOwn(c.var.accountId, id);
      return reply(c, Conversation, conversations.read(id));
    })

    .patch('/core/conversations/:conversation', signedIn(sessions), async (c) => {
      const id = idParam(c, 'conversation');
      conversations.assertOwn(c.var.accountId, id);
      conversations.rename(id, (await readBody(c, RenameConversationRequest)).title);
      return replyEmpty(c);
    })

    .post('/core/conversations/:conversation/move', signedIn(sessions), async (c) => {
      const id = idParam(c, 'conversation');
      conversations.assertOwn(c.var.accountId, id);
      conversations.move(id, await readBody(c, MoveConversationRequest));
      return replyEmpty(c);
    })

    .delete('/core/conversations/:conversation', signedIn(sessions), async (c) => {
      const id = idParam(c, 'conversation');
      conversations.assertOwn(c.var.accountId, id);
      await runs.endIn(id);
      await artifacts.deleteIn(id);
      conversations.delete(id);
      return replyEmpty(c);
    });
}
