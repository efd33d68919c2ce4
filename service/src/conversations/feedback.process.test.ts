import { expect, test } from 'vitest';
import { startTestService } from '../testing/start-service.ts';
import { TestClient } from '../testing/test-client.ts';
import { createProject } from '../testing/test-documents.ts';

test('what people think of an answer is kept, and a report outlives a change of mind', async () => {
  await using cleanup = new AsyncDisposableStack();
  const service = cleanup.adopt(await startTestService(), (started) => started.stop());
  const client = await TestClient.signedIn(service);
  const project_id = await createProject(client);
  const { id } = (await client.post('/core/conversations', { project_id })).body;
  const conversation = `/core/conversations/${id}`;
  for (const content of ['One?', 'Two?']) {
    const body = JSON.stringify({ content, files: [], images: [], client_tools: {}, language: 'en' });
    await (await client.fetch(`${conversation}/runs`, { method: 'POST', body })).text();
  }
  const rate = async (message: number, feedback: object) => {
    const body = JSON.stringify(feedback);
    return (await client.fetch(`${conversation}/feedback/${message}`, { method: 'PUT', body })).status;
  };
  const kept = async () => (await client.get(`${conversation}/feedback`)).body.feedback;
  const report = { reason: 'wrong_source', comment: 'Another list' };
  expect(await kept()).toEqual([]);
  expect(await rate(3, { rating: 'down', report })).toBe(200);
  expect(await rate(1, { rating: 'up' })).toBe(200);
  expect(await kept()).toEqual([
    { message: 1, rating: 'up' },
    { message: 3, rating: 'down', report },
  ]);
  expect(await rate(3, { rating: null })).toBe(200);
  expect((await kept())[1]).toEqual({ message: 3, rating: null, report });
  expect([await rate(0, { rating: 'up' }), await rate(4, { rating: 'up' })]).toEqual([404, 404]);
  expect(await rate(1, { rating: 'down', report: { reason: 'rude', comment: '' } })).toBe(422);
});
