import { Hono } from 'hono';
import { CreateProjectAnswer, CreateProjectRequest } from '#shared/service-api/projects.ts';
import type { Sessions } from '../accounts/sessions.ts';
import { signedIn } from '../accounts/signed-in.ts';
import { reply } from '../http/reply.ts';
import { readBody } from '../http/requests.ts';
import type { ProjectStore } from './project-store.ts';

export function projectRoutes(projects: ProjectStore, sessions: Sessions) {
  return new Hono().post('/projects', signedIn(sessions), async (c) => {
    const { project_name } = await readBody(c, CreateProjectRequest);
    return reply(c, CreateProjectAnswer, { project_id: projects.create(c.var.accountId, project_name) });
  });
}
