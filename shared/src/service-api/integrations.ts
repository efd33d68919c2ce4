import { z } from 'zod';

/** An outside source that the agent may read for the user. Each connecting makes a record of its own. */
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

/** Where the user agrees, in a browser. */
export const ConnectIntegrationAnswer = z.object({ authorization_url: z.url() });
export type ConnectIntegrationAnswer = z.infer<typeof ConnectIntegrationAnswer>;
