import { randomUUID } from 'node:crypto';
import { setTimeout as delay } from 'node:timers/promises';
import { z } from 'zod';
import type { RunEvent } from '#shared/service-api/runs.ts';
import type { ModelSettings } from '../../../settings/model-settings.ts';
import { askServer } from './ask-server.ts';
import { ToolsRefused } from './failures.ts';

const IsLoading = z.object({ error: z.object({ message: z.literal('Loading model') }) });
const HidesTools = z.object({ chat_template_caps: z.object({ supports_tools: z.literal(false) }) });

const LOOK_AGAIN_MS = 1000;

/**
 * llama.cpp answers nothing while it loads a model, which takes minutes for large ones. Others load it when they are asked.
 * It also drops tools silently that the model can't call, and only tells so here.
 */
export async function* meetModel(
  settings: ModelSettings,
  name: string,
  signal: AbortSignal,
): AsyncGenerator<RunEvent, void> {
  const ask = () => askServer(settings, `/props?model=${encodeURIComponent(name)}`, signal);
  let props = await ask();
  const isLoading = () => IsLoading.safeParse(props).success;
  if (isLoading()) {
    const activity = { type: 'activity', id: randomUUID(), tool: 'load_model', detail: name } as const;
    yield { ...activity, status: 'running' };
    do {
      await delay(LOOK_AGAIN_MS, undefined, { signal });
      props = await ask();
    } while (isLoading());
    yield { ...activity, status: 'completed' };
  }
  if (HidesTools.safeParse(props).success) throw new ToolsRefused();
}
