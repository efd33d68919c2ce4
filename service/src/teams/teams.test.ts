import { afterAll, beforeAll, expect, test } from 'vitest';
import { DEVELOPER_CODE, startTestService, type TestService } from '../testing/start-service.ts';
import { TestClient } from '../testing/test-client.ts';

let service: TestService;
let owner: TestClient;
let members: string;
beforeAll(async () => {
  service = await startTestService();
  owner = await TestClient.signedIn(service);
  members = `/admin/teams/${(await owner.get('/users/me')).body.team_plan.team_id}/members`;
});
afterAll(() => service.stop());

/** Signed in by way of Google, which needs no mail. */
async function newUser(email: string): Promise<TestClient> {
  const client = new TestClient(service);
  const page = await fetch(`${service.address}/auth/google/choose?code=${DEVELOPER_CODE}`, {
    method: 'POST',
    body: new URLSearchParams({ email }),
  });
  const query = /torvan:[^"]+\?([^"]+)"/.exec(await page.text())?.[1]?.replaceAll('&amp;', '&');
  for (const [name, value] of new URLSearchParams(query)) client.cookies.set(name, value);
  return client;
}

test('owners manage everybody, admins only members, and nobody manages the owner', async () => {
  const admin = await newUser('admin@example.com');
  const member = await newUser('member@example.com');
  const outsider = await newUser('outsider@example.com');
  expect(
    (await owner.post(members, { emails: ['admin@example.com'], role: 'admin' })).body.added,
  ).toHaveLength(1);
  const invitation = {
    emails: ['member@example.com', 'admin@example.com', 'nobody@example.com'],
    role: 'member',
  };
  expect((await admin.post(members, invitation)).body).toEqual({
    added: [{ email: 'member@example.com' }],
    failed: [
      { email: 'admin@example.com', reason: expect.any(String) },
      { email: 'nobody@example.com', reason: expect.any(String) },
    ],
  });

  const listing = (await admin.get(members)).body;
  expect(listing.members.map(({ role }: { role: string }) => role)).toEqual(['owner', 'admin', 'member']);
  const [ownerId, adminId, memberId] = listing.members.map(({ id }: { id: number }) => id);
  expect((await member.get(members)).status).toBe(403);
  expect((await outsider.get(members)).status).toBe(404);

  expect((await admin.delete(`${members}/${ownerId}`)).status).toBe(403);
  expect((await admin.patch(`${members}/${adminId}/role`, { role: 'member' })).status).toBe(403);
  expect((await admin.patch(`${members}/${memberId}/role`, { role: 'owner' })).status).toBe(422);
  expect((await admin.patch(`${members}/${memberId}/role`, { role: 'admin' })).status).toBe(200);
  expect((await member.get('/users/me')).body.team_plan.my_role).toBe('admin');

  expect((await owner.delete(`${members}/${memberId}`)).status).toBe(200);
  expect((await member.get('/users/me')).body.team_plan).toBeUndefined();
  expect((await owner.get(members)).body.total_count).toBe(2);
});
