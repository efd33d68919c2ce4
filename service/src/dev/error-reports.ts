import { promisify } from 'node:util';
import { gunzip } from 'node:zlib';
import { parseEnvelope } from '@sentry/core';
import { Hono } from 'hono';
import { HTTPException } from 'hono/http-exception';
import { readBytes } from '../http/requests.ts';

/** So many are kept, the newest. */
const KEPT = 100;
const MAX_UNPACKED_BYTES = 50 * 1024 * 1024;

interface ErrorReport {
  project: string;
  received_at: string;
  /** `event` for an error; clients also tell of their sessions and of what they left out. */
  type: string;
  content: unknown;
}

/** What the application's error-reporting client has sent, to see that it arrives and what it gives away. */
export class ErrorReports {
  #reports: ErrorReport[] = [];

  /** Newest first. */
  received(): readonly ErrorReport[] {
    return this.#reports;
  }

  add(project: string, envelope: Uint8Array): void {
    const received_at = new Date().toISOString();
    const reports = parseEnvelope(envelope)[1].map(([{ type }, content]) => ({
      project,
      received_at,
      type,
      content,
    }));
    this.#reports = [...reports.reverse(), ...this.#reports].slice(0, KEPT);
  }
}

/** Where clients send to whose endpoint is `http://torvan@<address>/<project>`. */
export function errorReportRoutes(errorReports: ErrorReports) {
  return new Hono().post('/api/:project/envelope/', async (c) => {
    const body = await readBytes(c);
    const isPacked = c.req.header('Content-Encoding') === 'gzip';
    try {
      const limit = { maxOutputLength: MAX_UNPACKED_BYTES };
      errorReports.add(c.req.param('project'), isPacked ? await promisify(gunzip)(body, limit) : body);
    } catch (cause) {
      throw new HTTPException(400, { message: 'Not an envelope', cause });
    }
    return c.json({});
  });
}
