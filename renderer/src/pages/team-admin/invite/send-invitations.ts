import { areaLog } from '#shared/log/area-log.ts';
import type { AddTeamMembersAnswer, AddTeamMembersRequest } from '#shared/service-api/teams.ts';
import type { InviteEntry } from './invite-rows.ts';

const log = areaLog('ADMIN');

interface InvitationResult {
  added: string[];
  /** The addresses, each with its reason if the service gave one. */
  failed: string[];
}

/** Sends one request a role, one after the other. A failed one does not stop the next. */
export async function sendInvitations(
  entries: readonly InviteEntry[],
  addMembers: (request: AddTeamMembersRequest) => Promise<AddTeamMembersAnswer>,
): Promise<InvitationResult> {
  const result: InvitationResult = { added: [], failed: [] };
  for (const [role, group] of Map.groupBy(entries, (entry) => entry.role)) {
    const emails = group.map(({ email }) => email);
    try {
      const { added, failed } = await addMembers({ emails, role });
      result.added.push(...added.map(({ email }) => email));
      result.failed.push(...failed.map(({ email, reason }) => `${email}: ${reason}`));
    } catch (error) {
      log.error('멤버 초대 실패:', error);
      result.failed.push(...emails);
    }
  }
  return result;
}
