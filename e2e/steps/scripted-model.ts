import {
  type ModelRequest,
  type ScriptedAnswer,
  startScriptedModel,
} from '#service/testing/scripted-model.ts';
import { test as base } from '../fixtures.ts';

interface Script {
  /** What the model does next, told what was said to it last; "Done." after that. */
  script: ((told: string) => ScriptedAnswer | Promise<ScriptedAnswer>)[];
}

/** The service answers with a scripted language model. */
export const scriptedModel: Parameters<typeof base.extend<object, Script>>[0] = {
  // biome-ignore lint/correctness/noEmptyPattern: Playwright reads the names that a fixture needs from here.
  script: [async ({}, use) => use([]), { scope: 'worker' }],
  serviceSettings: [
    async ({ script }, use) => {
      const lastOf = ({ messages }: ModelRequest) => `${messages.at(-1)?.content}`;
      const model = await startScriptedModel(
        (request) =>
          // Without tools the coding agent only asks what to call a session.
          request.tools ? (script.shift()?.(lastOf(request)) ?? { says: 'Done.' }) : { says: 'A session' },
        () => ({ default_generation_settings: { n_ctx: 32_768 } }),
      );
      await use({ model: { url: model.url, names: ['qwen3'] } });
      model.stop();
    },
    { scope: 'worker' },
  ],
};

export const test = base.extend<object, Script>(scriptedModel);
