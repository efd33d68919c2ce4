import { once } from 'node:events';
import { createServer, type RequestListener } from 'node:http';
import type { AddressInfo } from 'node:net';

export interface OpenServer {
  address: string;
  /** Answers what has come meanwhile, too. */
  answerWith(listener: RequestListener): void;
  close(): Promise<void>;
}

/** Takes requests from now on, so that clients can start together with the service. Port 0 lets the system choose. */
export async function openServer(port: number): Promise<OpenServer> {
  const { promise: listener, resolve: answerWith } = Promise.withResolvers<RequestListener>();
  const server = createServer(async (request, response) => (await listener)(request, response));
  server.listen(port, '127.0.0.1');
  await once(server, 'listening');
  return {
    address: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    answerWith,
    async close() {
      server.close();
      server.closeAllConnections();
      await once(server, 'close');
    },
  };
}
