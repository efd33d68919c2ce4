/*
 * Serves the HTTP routes with which a user lists the database servers, signs in to one, signs out
 * and has an account checked. Each request passes the sign-in to the service and then the check of
 * the settings before BusinessDatabases does the work. Changes answer with the server as it stands
 * afterwards, and refusals become responses with a fixed status and code.
 */
import { type Context, Hono } from 'hono';
import { createMiddleware } from 'hono/factory';
import { HTTPException } from 'hono/http-exception';
import type { ContentfulStatusCode } from 'hono/utils/http-status';
import {
  type DatabaseFailure,
  DatabaseServer,
  DatabaseServerListing,
  DatabaseSignIn,
} from '#shared/service-api/databases.ts';
import type { Sessions } from '../accounts/sessions.ts';
import { type SignedIn, signedIn } from '../accounts/signed-in.ts';
import { reply } from '../http/reply.ts';
import { readBody } from '../http/requests.ts';
import type { BusinessDatabases } from './business-databases.ts';
import { DatabaseRefusal } from './database-session.ts';

interface Needs {
  sessions: Sessions;
  databases: BusinessDatabases;
}

export function databaseRoutes({ sessions, databases }: Needs) {
  // Needs the accountId that signedIn provides, so it has to come after it in each route.
  const allowed = createMiddleware<SignedIn>(async (c, next) => {
    const reason = databases.refusalFor(c.var.accountId);
    if (reason) throw refusal(reason);
    await next();
  });

  /** One that isn't offered, and where the user has no account, is not there. */
  function serverOf(c: Context<SignedIn>): DatabaseServer {
    // Looks in the list of this user, so a stopped server is found only by those who still have an
    // account there.
    const server = databases.servers(c.var.accountId).find(({ id }) => id === c.req.param('server'));
    if (!server) throw new HTTPException(404, { message: 'No such server' });
    return server;
  }

  return new Hono()
    .get('/databases/servers', signedIn(sessions), allowed, (c) =>
      reply(c, DatabaseServerListing, { servers: databases.servers(c.var.accountId) }),
    )

    .put('/databases/servers/:server/account', signedIn(sessions), allowed, async (c) => {
      const { id, state } = serverOf(c);
      const signIn = await readBody(c, DatabaseSignIn);
      // A stopped server is still listed but has no offer, so this answers without trying to sign
      // in.
      if (state === 'stopped') throw refusal('database_unreachable');
      try {
        await databases.signIn(c.var.accountId, id, signIn);
      } catch (error) {
        if (!(error instanceof DatabaseRefusal)) throw error;
        // A silent server gives 502 and any other refusal 422, so that clients can tell a failure
        // of the server from a wrong account.
        throw refusal(error.reason === 'unavailable' ? 'database_unreachable' : 'database_sign_in_refused');
      }
      // Looked up again, because the value from before the sign-in has the old state and
      // databases.
      return reply(c, DatabaseServer, serverOf(c));
    })

    .delete('/databases/servers/:server/account', signedIn(sessions), allowed, (c) => {
      const server = serverOf(c);
      databases.signOut(c.var.accountId, server.id);
      // A stopped server leaves the list together with its account, and a second lookup would end
      // in a 404. The reply is therefore made from the copy taken before signing out.
      const isGone = server.state === 'stopped';
      return reply(c, DatabaseServer, isGone ? { ...server, username: null, databases: [] } : serverOf(c));
    })

    .post('/databases/servers/:server/check', signedIn(sessions), allowed, async (c) => {
      // This resolves even if the server refuses the account; the state in the reply tells the
      // outcome.
      await databases.check(c.var.accountId, serverOf(c).id);
      return reply(c, DatabaseServer, serverOf(c));
    });
}

/**
 * The type check demands an entry for every error code, so a new code cannot be left without a
 * status.
 */
const refusals = {
  databases_disabled: { status: 403, detail: 'Business databases are switched off' },
  databases_not_allowed: { status: 403, detail: 'This account may not use business databases' },
  database_sign_in_refused: { status: 422, detail: 'The database server refused the account' },
  database_unreachable: { status: 502, detail: 'The database server gives no answer' },
} as const satisfies Record<DatabaseFailure['error_code'], { status: ContentfulStatusCode; detail: string }>;

/** Clients know the reason by its code. */
function refusal(error_code: DatabaseFailure['error_code']): HTTPException {
  const { status, detail } = refusals[error_code];
  const body = { detail, error_code } satisfies DatabaseFailure;
  return new HTTPException(status, { message: detail, res: Response.json(body, { status }) });
}
