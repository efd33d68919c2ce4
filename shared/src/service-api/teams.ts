import { z } from 'zod';
import { TeamRole } from './accounts.ts';

export const TeamMember = z.object({
  id: z.number().int(),
  email: z.string(),
  username: z.string().nullable(),
  role: TeamRole,
});
export type TeamMember = z.infer<typeof TeamMember>;

export const TeamMemberListing = z.object({ total_count: z.number().int(), members: z.array(TeamMember) });
export type TeamMemberListing = z.infer<typeof TeamMemberListing>;

/** The owner is set when the team is created and can't be assigned. */
export const AssignableRole = TeamRole.exclude(['owner']);
export type AssignableRole = z.infer<typeof AssignableRole>;

export const AddTeamMembersRequest = z.object({ emails: z.array(z.string()), role: AssignableRole });
export type AddTeamMembersRequest = z.infer<typeof AddTeamMembersRequest>;

export const AddTeamMembersAnswer = z.object({
  added: z.array(z.object({ email: z.string() })),
  failed: z.array(z.object({ email: z.string(), reason: z.string() })),
});
export type AddTeamMembersAnswer = z.infer<typeof AddTeamMembersAnswer>;

export const ChangeRoleRequest = z.object({ role: AssignableRole });
export type ChangeRoleRequest = z.infer<typeof ChangeRoleRequest>;
