import { defaultStackParser, makeNodeTransport, NodeClient } from '@sentry/node';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { startTestService, type TestService } from '../testing/start-service.ts';
import { TestClient } from '../testing/test-client.ts';

let service: TestService;
beforeAll(async () => {
  service = await startTestService();
});
afterAll(() => service.stop());

test.each([
  ['a short report', 'the disk is gone'],
  ['a report that is sent packed', 'long '.repeat(20_000)],
])('%s arrives', async (_, text) => {
  const reporter = new NodeClient({
    dsn: service.address.replace('//', '//torvan@').concat('/7'),
    transport: makeNodeTransport,
    stackParser: defaultStackParser,
    integrations: [],
    maxValueLength: 1_000_000,
  });
  reporter.captureException(new Error(text));
  expect(await reporter.close()).toBe(true);
  const { reports } = (await new TestClient(service).get('/dev/error-reports')).body;
  expect(reports[0]).toMatchObject({
    project: '7',
    type: 'event',
    content: { exception: { values: [{ type: 'Error', value: text }] } },
  });
});

test('anything else is refused', async () => {
  const response = await fetch(`${service.address}/api/7/envelope/`, { method: 'POST', body: 'no envelope' });
  expect(response.status).toBe(400);
});
