import { useMutation, useQuery } from '@tanstack/react-query';
import { rendererApiClient } from '#renderer/shared/account/api-client.ts';
import { queryClient } from '#renderer/shared/account/query-client.tsx';
import type {
  AddTeamMembersAnswer,
  AddTeamMembersRequest,
  ChangeRoleRequest,
  TeamMemberListing,
} from '#shared/service-api/teams.ts';

interface OfTeam {
  teamId: number;
}

interface OfMember extends OfTeam {
  memberId: number;
}

const TEAM_MEMBERS_QUERY_KEY = (teamId: number) => ['admin', 'members', teamId];

const membersPath = (teamId: number) => `/admin/teams/${teamId}/members`;

const getTeamMembers = (teamId: number) => rendererApiClient.get<TeamMemberListing>(membersPath(teamId));

const addTeamMembers = ({ teamId, ...body }: OfTeam & AddTeamMembersRequest) =>
  rendererApiClient.post<AddTeamMembersAnswer>(membersPath(teamId), body);

const removeMember = ({ teamId, memberId }: OfMember) =>
  rendererApiClient.deleteWithoutResponse(`${membersPath(teamId)}/${memberId}`);

const updateMemberRole = ({ teamId, memberId, role }: OfMember & ChangeRoleRequest) =>
  rendererApiClient.patchWithoutResponse(`${membersPath(teamId)}/${memberId}/role`, { role });

export const teamAdminApi = {
  getTeamMembers,
  addTeamMembers,
  removeMember,
  updateMemberRole,

  useGetTeamMembers: (teamId: number) =>
    useQuery({ queryKey: TEAM_MEMBERS_QUERY_KEY(teamId), queryFn: () => getTeamMembers(teamId) }),
  useAddTeamMembers: () => useChange(addTeamMembers),
  useRemoveMember: () => useChange(removeMember),
  useUpdateMemberRole: () => useChange(updateMemberRole),
};

/** A change of a team, after which its members are fetched again. */
function useChange<Variables extends OfTeam, Answer>(mutationFn: (variables: Variables) => Promise<Answer>) {
  return useMutation({
    mutationFn,
    onSuccess: (_answer, { teamId }) => {
      void queryClient.invalidateQueries({ queryKey: TEAM_MEMBERS_QUERY_KEY(teamId) });
    },
  });
}
