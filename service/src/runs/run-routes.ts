import { Hono } from 'hono';
import { HTTPException } from 'hono/http-exception';
import { streamSSE } from 'hono/streaming';
import { CanvasContext } from '#shared/service-api/canvases.ts';
import { Addition, ChatSlots } from '#shared/service-api/conversations.ts';
import { ActiveTaskAnswer, RunEvent, RunRequest, Task, ToolCallReport } from '#shared/service-api/runs.ts';
import type { Sessions } from '../accounts/sessions.ts';
import { signedIn } from '../accounts/signed-in.ts';
import type { ToolCalls } from '../acting/tool-calls.ts';
import type { ArtifactStore } from '../artifacts/artifact-store.ts';
import type { CanvasStore } from '../canvases/canvas-store.ts';
import type { ConversationStore } from '../conversations/conversation-store.ts';
import type { ImageStore } from '../conversations/image-store.ts';
import { reply, replyEmpty } from '../http/reply.ts';
import { idParam, readBody } from '../http/requests.ts';
import type { Runs } from './runs.ts';
import { type StoredTask, type TaskStore, taskAnswer } from './task-store.ts';

interface Needs {
  sessions: Sessions;
  conversations: ConversationStore;
  images: ImageStore;
  canvases: CanvasStore;
  artifactStore: ArtifactStore;
  tasks: TaskStore;
  runs: Runs;
  toolCalls: ToolCalls;
}

export function runRoutes(needs: Needs) {
  const { sessions, conversations, images, canvases, artifactStore, tasks, runs, toolCalls } = needs;

  /** Other people's tasks are not there. */
  function ownTask(accountId: number, taskId: string): StoredTask {
    const task = tasks.byId(taskId);
    if (!task) throw new HTTPException(404, { message: 'No such task' });
    conversations.assertOwn(accountId, task.conversation_id);
    return task;
  }

  const answerOf = (task: StoredTask): Task => ({ ...taskAnswer(task), queue: runs.queueOf(task.id) });

  return new Hono()
    .post('/core/conversations/:conversation/runs', signedIn(sessions), async (c) => {
      const { accountId } = c.var;
      const id = idParam(c, 'conversation');
      conversations.assertOwn(accountId, id);
      const request = await readBody(c, RunRequest);
      if (!request.images.every((image) => images.byId(image)?.account_id === accountId)) {
        throw new HTTPException(422, { message: 'No such image' });
      }
      if (request.canvas_context) {
        const context = CanvasContext.safeParse(request.canvas_context).data;
        if (!context || canvases.byId(context.canvas_id)?.conversation_id !== id)
          throw new HTTPException(422, { message: 'No such place in a canvas' });
      }
      const { file_target: target } = request;
      if (target && artifactStore.byId(target.artifact_id)?.conversation_id !== id)
        throw new HTTPException(422, { message: 'No such file' });
      const task = runs.begin(id, request);
      return streamSSE(c, async (stream) => {
        // Nobody waits for the writes: a reader that is slow or gone must not hold up the run.
        const send = (data: string) => void stream.writeSSE({ data });
        await runs.follow(task, (event) => send(JSON.stringify(RunEvent.parse(event))));
        await stream.writeSSE({ data: '[DONE]' });
      });
    })

    .get('/core/conversations/:conversation/active-task', signedIn(sessions), (c) => {
      const id = idParam(c, 'conversation');
      conversations.assertOwn(c.var.accountId, id);
      const task = tasks.active(id);
      return reply(c, ActiveTaskAnswer, { task: task ? answerOf(task) : null });
    })

    .get('/core/tasks/:task', signedIn(sessions), (c) =>
      reply(c, Task, answerOf(ownTask(c.var.accountId, c.req.param('task')))),
    )

    .post('/core/tasks/:task/additions', signedIn(sessions), async (c) => {
      const task = ownTask(c.var.accountId, c.req.param('task'));
      runs.add(task, await readBody(c, Addition));
      return replyEmpty(c);
    })

    .get('/core/chat-slots', signedIn(sessions), (c) => reply(c, ChatSlots, runs.slotsOf(c.var.accountId)))

    .post('/core/tasks/:task/cancel', signedIn(sessions), (c) => {
      const { id } = ownTask(c.var.accountId, c.req.param('task'));
      runs.cancel(id);
      return reply(c, Task, answerOf(ownTask(c.var.accountId, id)));
    })

    .post('/core/tasks/:task/tool-calls/:call', signedIn(sessions), async (c) => {
      const { id } = ownTask(c.var.accountId, c.req.param('task'));
      toolCalls.report(id, c.req.param('call'), await readBody(c, ToolCallReport));
      return replyEmpty(c);
    });
}
