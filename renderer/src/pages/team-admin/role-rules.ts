import type { TeamRole } from '#shared/service-api/accounts.ts';

/** Whom the page offers to change. The service decides in the end. */
export function isManageable(memberRole: TeamRole, myRole: TeamRole): boolean {
  return memberRole !== 'owner' && !(memberRole === 'admin' && myRole === 'admin');
}
