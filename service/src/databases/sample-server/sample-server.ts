import { once } from 'node:events';
import { Worker } from 'node:worker_threads';
import type { OfferedServer } from '../../settings/database-settings.ts';
import type { Offer } from '../connected-database.ts';
import { SIGN_IN_DATABASE } from './sample-data.ts';

/** A database server of the service's own, with the data of an invented company. It starts when it is first used. */
export class SampleServer implements Offer, AsyncDisposable {
  readonly id = 'sample';
  readonly name = 'Torvan sample data';
  #starting: Promise<{ worker: Worker; port: number }> | undefined;

  async reach(): Promise<OfferedServer> {
    this.#starting ??= this.#start();
    const { port } = await this.#starting;
    const { id, name } = this;
    return {
      id,
      name,
      host: '127.0.0.1',
      port,
      database: SIGN_IN_DATABASE,
      tls: 'off',
      isStopped: false,
      timeoutMs: 30_000,
    };
  }

  async [Symbol.asyncDispose](): Promise<void> {
    const started = await this.#starting?.catch(() => undefined);
    await started?.worker.terminate();
  }

  async #start() {
    const worker = new Worker(new URL('./sample-server-thread.ts', import.meta.url));
    worker.unref();
    // Starts anew the next time, should it end by itself.
    worker.once('exit', () => {
      this.#starting = undefined;
    });
    const [port] = await once(worker, 'message');
    return { worker, port };
  }
}
