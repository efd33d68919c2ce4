import { z } from 'zod';

/** How far a database is prepared for questions: its structure is read when it is first used. */
export const DatabaseState = z.enum(['pending', 'collecting', 'ready', 'no_access', 'unavailable']);
export type DatabaseState = z.infer<typeof DatabaseState>;

/** What stands between somebody and the databases of a server. */
export const DatabaseServerState = z.enum([
  'login_required',
  'ready',
  'login_expired',
  'no_access',
  'unavailable',
  'stopped',
]);
export type DatabaseServerState = z.infer<typeof DatabaseServerState>;

/** A database server that the company offers, as the signed-in user stands to it. */
export const DatabaseServer = z.object({
  id: z.string(),
  name: z.string(),
  state: DatabaseServerState,
  /** The user's own account there; null before they have signed in. */
  username: z.string().nullable(),
  /** When the server last answered to that account. */
  verified_at: z.string().nullable(),
  databases: z.array(z.object({ name: z.string(), state: DatabaseState })),
});
export type DatabaseServer = z.infer<typeof DatabaseServer>;

export const DatabaseServerListing = z.object({ servers: z.array(DatabaseServer) });
export type DatabaseServerListing = z.infer<typeof DatabaseServerListing>;

/** The password goes to the service only; no answer holds it. */
export const DatabaseSignIn = z.object({
  username: z.string().min(1).max(200),
  password: z.string().max(1000),
  /** The database to sign in to, where the account may not use the server's usual one. */
  initial_database: z.string().max(200).optional(),
});
export type DatabaseSignIn = z.infer<typeof DatabaseSignIn>;

/** Why business databases can't be used, or a server not be signed in to. */
export const DatabaseFailure = z.object({
  detail: z.string(),
  error_code: z.enum([
    'databases_disabled',
    'databases_not_allowed',
    'database_sign_in_refused',
    'database_unreachable',
  ]),
});
export type DatabaseFailure = z.infer<typeof DatabaseFailure>;
