import { createHash } from 'node:crypto';
import { once } from 'node:events';
import { createServer as createHttpServer, type RequestListener, type Server } from 'node:http';
import { createServer as createHttpsServer, type ServerOptions } from 'node:https';
import type { AddressInfo } from 'node:net';

const FILE_NAME = 'Torvan.AppImage';

/** A release feed on this machine, in the form that a deployment serves. */
export class ReleaseServer {
  readonly #server: Server;
  /** Stands for the new program: it creates a file next to itself when it runs. */
  readonly installer = '#!/bin/sh\ntouch "$APPIMAGE.started"\n';
  /** Percentage of machines that are offered the release. */
  stagingPercentage = 100;
  answerFeed: RequestListener = (_request, response) => response.end(this.#feed());
  answerInstaller: RequestListener = (_request, response) => response.end(this.installer);

  constructor(certificate?: ServerOptions) {
    const listener: RequestListener = (request, response) => {
      if (request.url?.includes('.yml')) this.answerFeed(request, response);
      else this.answerInstaller(request, response);
    };
    this.#server = certificate ? createHttpsServer(certificate, listener) : createHttpServer(listener);
  }

  async listen(): Promise<void> {
    this.#server.listen(0, '127.0.0.1');
    await once(this.#server, 'listening');
  }

  get port(): number {
    return (this.#server.address() as AddressInfo).port;
  }

  close(): void {
    this.#server.closeAllConnections();
    this.#server.close();
  }

  #feed(): string {
    const sha512 = createHash('sha512').update(this.installer).digest('base64');
    const file = { url: FILE_NAME, sha512, size: this.installer.length };
    return JSON.stringify({ version: '2.0.0', files: [file], stagingPercentage: this.stagingPercentage });
  }
}
