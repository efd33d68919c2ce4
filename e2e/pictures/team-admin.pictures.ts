import type { TestService } from '#service/testing/start-service.ts';
import { TestClient } from '#service/testing/test-client.ts';
import { newUser, type Person, stranger } from '../steps/people.ts';
import { expect, scene } from './studio.ts';

const people = {
  minji: '김민지',
  junho: '이준호',
  'emily.carter': 'Emily Carter',
  'accounting.department.shared.mailbox': '경영지원본부 재무회계팀 결산 담당 공용 계정',
  seoyeon: '박서연',
  'daniel.kim': 'Daniel Kim',
  haeun: '정하은',
  'sofia.rossi': 'Sofia Rossi',
};

/** Lets the team have so many members beside its owner; the first is an administrator. */
async function gatherTeam(service: TestService, size: number): Promise<Person[]> {
  const owner = await TestClient.signedIn(service);
  const { team_id } = (await owner.get('/users/me')).body.team_plan;
  const path = `/admin/teams/${team_id}/members`;
  const { members } = (await owner.get(path)).body;
  for (const { id, role } of members) if (role !== 'owner') await owner.delete(`${path}/${id}`);

  const names = Object.entries(people);
  const newcomers = await Promise.all(
    Array.from({ length: size }, (_, index) => {
      const [mailbox, username] = names[index % names.length] ?? [];
      return newUser(service, stranger(username, mailbox));
    }),
  );
  const [admin, ...others] = newcomers.map(({ email }) => email);
  if (admin) await owner.post(path, { emails: [admin], role: 'admin' });
  if (others.length > 0) await owner.post(path, { emails: others, role: 'member' });
  return newcomers;
}

scene('a small team', async ({ open, take, t, service }) => {
  const [admin] = await gatherTeam(service, 5);
  const newcomer = await newUser(service);
  let page = await open('team-admin', service.account);
  const members = page.getByRole('button', { name: t('admin:removeMemberButton') });
  await expect(members).toHaveCount(5);
  await take(page, 'few', { everySize: true });

  await page
    .getByRole('button', { name: t('admin:role') })
    .first()
    .click();
  await take(page, 'role-menu');
  await page.keyboard.press('Escape');
  await members.nth(1).click();
  await take(page, 'remove');
  await page.keyboard.press('Escape');

  await page.getByRole('button', { name: t('admin:inviteMember') }).click();
  await take(page, 'invite');
  for (const email of [newcomer.email, 'nobody@example.com', 'no.one.either@example.com']) {
    await page.keyboard.type(email);
    await page.getByRole('button', { name: t('admin:addRow') }).click();
  }
  await take(page, 'invite-several');
  await page
    .getByRole('dialog')
    .getByRole('button', { name: t('admin:role') })
    .last()
    .click();
  await take(page, 'invite-role');
  await page.keyboard.press('Escape');
  await page.getByRole('button', { name: t('admin:inviteMemberCount', { count: 3 }) }).click();
  await expect(page.getByText('nobody@example.com')).toBeVisible();
  await expect(members).toHaveCount(6);
  await take(page, 'invited');

  page = await open('team-admin', admin);
  await expect(page.getByRole('button', { name: t('admin:removeMemberButton') })).toHaveCount(4);
  await take(page, 'as-admin');
});

scene('a large team', async ({ open, take, t, service }) => {
  await gatherTeam(service, 44);
  const page = await open('team-admin', service.account);
  await expect(page.getByRole('button', { name: t('admin:removeMemberButton') })).toHaveCount(44);
  await take(page, 'many', { everySize: true });
});

scene('a team that does not come', async ({ open, take, service, t }) => {
  const client = new TestClient(service);
  const path = '/admin/teams/*/members';
  const effect = { kind: 'status', status: 500 };
  await client.post('/dev/trouble', { path, delay_ms: 1500, effect });
  await client.post('/dev/trouble', { path, times: 2, effect });
  const page = await open('team-admin', service.account);
  await expect(page.getByText(t('admin:inviteMember'))).toBeVisible();
  await take(page, 'loading');
  await expect(page.getByRole('alert')).toBeVisible();
  await take(page, 'failure');
});
