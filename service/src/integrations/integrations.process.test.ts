import { afterAll, beforeAll, expect, test } from 'vitest';
import type { Integration } from '#shared/service-api/integrations.ts';
import { startTestService, type TestService } from '../testing/start-service.ts';
import { TestClient } from '../testing/test-client.ts';

let service: TestService;
let client: TestClient;
beforeAll(async () => {
  service = await startTestService();
  client = await TestClient.signedIn(service);
});
afterAll(() => service.stop());

const list = async (): Promise<Integration[]> => (await client.get('/integrations')).body.integrations;

test.each(['notion', 'kelbrin'])(
  '%s is connected where the user agrees, and disconnected',
  async (provider) => {
    const connect = async (known: number) => {
      const { authorization_url } = (await client.get(`/integrations/${provider}/mcp/connect`)).body;
      expect(await (await fetch(authorization_url)).text()).toContain('<form method="post">');
      expect(await list()).toHaveLength(known);
      expect((await fetch(authorization_url, { method: 'POST' })).status).toBe(200);
    };
    await connect(0);
    const [first] = await list();
    expect(first).toMatchObject({
      provider,
      auth_type: 'mcp_oauth',
      status: 'active',
      workspace_name: expect.stringContaining('Sample'),
    });

    await connect(1);
    const [second, ...others] = await list();
    expect(others).toEqual([]);
    expect(second?.id).not.toBe(first?.id);

    await client.delete(`/integrations/${provider}?auth_type=rest_oauth`);
    expect(await list()).toHaveLength(1);
    await client.delete(`/integrations/${provider}`);
    expect(await list()).toEqual([]);
  },
);

test('nobody agrees without a request', async () => {
  const address = `${service.address}/integrations/authorize?request=invented`;
  expect((await fetch(address, { method: 'POST' })).status).toBe(400);
  expect((await new TestClient(service).get('/integrations/notion/mcp/connect')).status).toBe(401);
});
