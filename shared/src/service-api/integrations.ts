import { z } from 'zod';

/** A connected external source that the agent can read. Every connection creates a new record. */
export const Integration = z.object({
  id: z.number().int(),
  provider: z.enum(['notion', 'kelbrin']),
  auth_type: z.enum(['mcp_oauth', 'rest_oauth']),
  status: z.enum(['active', 'expired']),
  connected_at: z.string().nullable(),
  workspace_name: z.string().nullable(),
});
export type Integration = z.infer<typeof Integration>;

export const IntegrationListing = z.object({ integrations: z.array(Integration) });
export type IntegrationListing = z.infer<typeof IntegrationListing>;

/** The page where the user grants access. */
export const ConnectIntegrationAnswer = z.object({ authorization_url: z.url() });
export type ConnectIntegrationAnswer = z.infer<typeof ConnectIntegrationAnswer>;
