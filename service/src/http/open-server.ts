import { once } from 'node:events';
import { createServer, type RequestListener } from 'node:http';
import type { AddressInfo, Server } from 'node:net';

export interface OpenServer {
  address: string;
  /** Also answers the requests that have arrived so far. */
  answerWith(listener: RequestListener): void;
  close(): Promise<void>;
}

/**
 * Accepts connections immediately, so that clients can start at the same time. Port 0 selects a free port; one that is
 * open already is taken over.
 */
export async function openServer(port: number | Server): Promise<OpenServer> {
  const { promise: listener, resolve: answerWith } = Promise.withResolvers<RequestListener>();
  const server = createServer(async (request, response) => (await listener)(request, response));
  if (typeof port === 'number') server.listen(port, '127.0.0.1');
  else server.listen(port);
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
