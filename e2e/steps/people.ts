import { randomUUID } from 'node:crypto';
import { DEVELOPER_CODE, type TestService } from '#service/testing/start-service.ts';
import { TestClient } from '#service/testing/test-client.ts';

export interface Person {
  email: string;
  username: string;
  password: string;
}

/** Somebody whom the service does not know yet. */
export function stranger(username = '김민지', mailbox = 'minji'): Person {
  const id = randomUUID().slice(0, 8);
  return { email: `${mailbox}.${id}@example.com`, username, password: `secret ${id}` };
}

/** Somebody with an account whose address is confirmed. */
export async function newUser(service: TestService, person = stranger()): Promise<Person> {
  const client = new TestClient(service);
  const { email, username, password } = person;
  await client.post('/auth/email/send', { receiver_email: email, username, password, language: 'ko' });
  const { mails } = (await client.get(`/dev/mails?code=${DEVELOPER_CODE}`)).body;
  const { link } = mails.find(({ receiver }: { receiver: string }) => receiver === email);
  await client.fetch(link);
  return person;
}

/** Somebody who has always signed in by Google and has no password. */
export async function newGoogleUser(service: TestService): Promise<Pick<Person, 'email'>> {
  const { email } = stranger();
  const url = `${service.address}/auth/google/choose?code=${DEVELOPER_CODE}`;
  await fetch(url, { method: 'POST', body: new URLSearchParams({ email }) });
  return { email };
}

/** As an administrator does; answers with the password that they would hand over. */
export async function issueTemporaryPassword(service: TestService, email: string): Promise<string> {
  const url = `${service.address}/dev/temporary-password?code=${DEVELOPER_CODE}`;
  const answer = await fetch(url, { method: 'POST', body: new URLSearchParams({ email }) });
  return ((await answer.json()) as { password: string }).password;
}
