import { type Context, Hono } from 'hono';
import { HTTPException } from 'hono/http-exception';
import {
  Canvas,
  CanvasState,
  CanvasVersionContent,
  CanvasVersionListing,
  ExportCanvasQuery,
  KeepVersionAnswer,
  KeepVersionRequest,
  RestoreVersionRequest,
  SaveCanvasAnswer,
  SaveCanvasRequest,
} from '#shared/service-api/canvases.ts';
import type { Sessions } from '../accounts/sessions.ts';
import { type SignedIn, signedIn } from '../accounts/signed-in.ts';
import { attachment } from '../http/attachment.ts';
import { reply } from '../http/reply.ts';
import { idParam, readBody, readQuery } from '../http/requests.ts';
import type { CanvasStore } from './canvas-store.ts';
import type { ExportFormat } from './export/export-canvas.ts';

interface Needs {
  sessions: Sessions;
  conversations: { assertOwn(accountId: number, id: number): void };
  canvases: CanvasStore;
  artifacts: {
    exportCanvas(html: string, format: ExportFormat, signal: AbortSignal): Promise<ExportedCanvas>;
  };
}

interface ExportedCanvas {
  contentType: string;
  bytes: Buffer<ArrayBuffer>;
}

/** Editors limit canvases to 10 MiB, which take more space as JSON. */
const MAX_CANVAS_BYTES = 20 * 1024 * 1024;

const path = '/core/conversations/:conversation/canvases/:canvas';

export function canvasRoutes({ sessions, conversations, canvases, artifacts }: Needs) {
  /** Answers requests for other people's canvases as if there were none. */
  function ownCanvas(c: Context<SignedIn>): Canvas {
    const conversationId = idParam(c, 'conversation');
    conversations.assertOwn(c.var.accountId, conversationId);
    const canvas = canvases.byId(idParam(c, 'canvas'));
    if (canvas?.conversation_id !== conversationId)
      throw new HTTPException(404, { message: 'No such canvas' });
    return canvas;
  }

  function versionOf({ canvas_id }: Canvas, number: number): CanvasVersionContent {
    const version = canvases.version(canvas_id, number);
    if (!version) throw new HTTPException(404, { message: 'No such version' });
    return version;
  }

  const withSaves = (canvas: Canvas): Canvas => ({
    ...canvas,
    latest_saves: canvases.latestSaves(canvas.canvas_id),
  });

  /** Refuses a request that is based on an outdated state, and sends the current one for the client to merge. */
  function assertUnchanged(isUnchanged: boolean, canvas: Canvas): void {
    if (isUnchanged) return;
    const message = 'The canvas has changed since';
    const body = { detail: message, ...CanvasState.parse(withSaves(canvas)) };
    throw new HTTPException(409, { message, res: Response.json(body, { status: 409 }) });
  }

  return new Hono()
    .get(path, signedIn(sessions), (c) => reply(c, Canvas, withSaves(ownCanvas(c))))

    .put(path, signedIn(sessions), async (c) => {
      const { content, base_revision, save_id } = await readBody(c, SaveCanvasRequest, MAX_CANVAS_BYTES);
      const canvas = ownCanvas(c);
      assertUnchanged(canvas.revision === base_revision, canvas);
      const saved = canvases.take(canvas.canvas_id, content, save_id);
      return reply(c, SaveCanvasAnswer, { ...saved, stamped_html: saved.content });
    })

    .get(`${path}/versions`, signedIn(sessions), (c) => {
      const { canvas_id, current_version } = ownCanvas(c);
      const before = Number(c.req.query('before')) || current_version + 1;
      return reply(c, CanvasVersionListing, { ...canvases.versions(canvas_id, before), current_version });
    })

    .post(`${path}/versions`, signedIn(sessions), async (c) => {
      const { base_revision } = await readBody(c, KeepVersionRequest);
      const canvas = ownCanvas(c);
      assertUnchanged(canvas.revision === base_revision, canvas);
      return reply(c, KeepVersionAnswer, { version: canvases.keepVersion(canvas.canvas_id, 'user') });
    })

    .get(`${path}/export`, signedIn(sessions), async (c) => {
      const canvas = ownCanvas(c);
      const { format, version, title } = readQuery(c, ExportCanvasQuery);
      const { content } = version === undefined ? canvas : versionOf(canvas, version);
      const { bytes, contentType } = await artifacts.exportCanvas(content, format, c.req.raw.signal);
      c.header('Content-Disposition', attachment(`${title ?? canvas.title}.${format}`));
      c.header('Content-Type', contentType);
      return c.body(bytes);
    })

    .get(`${path}/versions/:version`, signedIn(sessions), (c) =>
      reply(c, CanvasVersionContent, versionOf(ownCanvas(c), idParam(c, 'version'))),
    )

    .post(`${path}/versions/:version/restore`, signedIn(sessions), async (c) => {
      const { expected_version } = await readBody(c, RestoreVersionRequest);
      const canvas = ownCanvas(c);
      const version = versionOf(canvas, idParam(c, 'version'));
      assertUnchanged(canvas.current_version === expected_version, canvas);
      canvases.restore(canvas.canvas_id, version);
      return reply(c, CanvasState, withSaves(canvases.byId(canvas.canvas_id) as Canvas));
    });
}
