import { z } from 'zod';

/** A database server that the company offers, as the settings of the service name it. */
export const OfferedServer = z.strictObject({
  id: z.string().min(1),
  name: z.string().min(1),
  host: z.string().min(1),
  port: z.number().int().default(5432),
  /** Where accounts sign in that name no other. */
  database: z.string().default('postgres'),
  /** "unverified" takes any certificate. Without a word it is "verified", and "off" on this machine. */
  tls: z.enum(['verified', 'unverified', 'off']).optional(),
  /** Nobody can use it for now. */
  isStopped: z.boolean().default(false),
  /** A query that takes longer is given up. */
  timeoutMs: z.number().int().min(1).default(10_000),
});
export type OfferedServer = z.infer<typeof OfferedServer>;

/** How long people wait for what the databases say: where documents answer, too, and where they don't. */
const Patience = z.strictObject({
  answered: z.number().int().default(3000),
  /** Also where documents answer: nothing is known of the database yet. */
  unread: z.number().int().default(8000),
  open: z.number().int().default(30_000),
});

export const DatabaseSettings = z.strictObject({
  isEnabled: z.boolean().default(true),
  /** The email addresses of those who may use business databases; everybody without it. */
  onlyFor: z.array(z.email()).optional(),
  /** Whether to offer a server of the service's own, to try it. */
  hasSampleServer: z.boolean().default(true),
  patienceMs: Patience.prefault({}),
  // By the id an account is known, and so is where its password goes.
  servers: z
    .array(OfferedServer)
    .refine((servers) => new Set(['sample', ...servers.map(({ id }) => id)]).size === servers.length + 1, {
      error: 'Each server needs an id of its own, and "sample" is taken',
    })
    .default([]),
});
export type DatabaseSettings = z.infer<typeof DatabaseSettings>;
