import { z } from 'zod';
import type { ModelSettings } from '../../../settings/model-settings.ts';
import { askServer } from './ask-server.ts';

/** llama.cpp. */
const Props = z.object({ default_generation_settings: z.object({ n_ctx: z.number() }) });
/** vLLM and several providers, each under a name of its own. */
const Listing = z.object({
  data: z.array(
    z.object({
      id: z.string(),
      max_model_len: z.number().nullish(),
      context_length: z.number().nullish(),
      context_window: z.number().nullish(),
    }),
  ),
});
/** Ollama, of the models that it has loaded. */
const Loaded = z.object({ models: z.array(z.object({ name: z.string(), context_length: z.number() })) });

/** How many tokens a model can hold at once, where its server tells. Ollama only knows once the model has answered. */
export async function contextSizeOf(
  settings: ModelSettings,
  name: string,
  signal: AbortSignal,
): Promise<number | undefined> {
  const [props, listing, loaded] = await Promise.all([
    askServer(settings, `/props?model=${encodeURIComponent(name)}`, signal),
    askServer(settings, `${settings.url}/models`, signal),
    askServer(settings, '/api/ps', signal),
  ]);
  const listed = Listing.safeParse(listing).data?.data.find(({ id }) => id === name);
  const running = Loaded.safeParse(loaded).data?.models.find((one) =>
    [name, `${name}:latest`].includes(one.name),
  );
  return (
    Props.safeParse(props).data?.default_generation_settings.n_ctx ??
    running?.context_length ??
    listed?.max_model_len ??
    listed?.context_length ??
    listed?.context_window ??
    undefined
  );
}
