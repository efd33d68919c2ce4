import {
  type ModelRequest,
  type ScriptedAnswer,
  startScriptedModel,
} from '#service/testing/scripted-model.ts';
import { test as base } from '../fixtures.ts';

interface Script {
  /** What the model does next, told what was said to it last; "Done." after that. */
  script: ((told: string) => ScriptedAnswer | Promise<ScriptedAnswer>)[];
  /** What llama.cpp tells of the model, one time after the other. */
  props: object[];
}

/** The service answers with a scripted language model. */
export const scriptedModel: Parameters<typeof base.extend<object, Script>>[0] = {
  // biome-ignore lint/correctness/noEmptyPattern: Playwright reads the names that a fixture needs from here.
  script: [async ({}, use) => use([]), { scope: 'worker' }],
  // biome-ignore lint/correctness/noEmptyPattern: as above.
  props: [async ({}, use) => use([]), { scope: 'worker' }],
  serviceSettings: [
    async ({ script, props }, use) => {
      const lastOf = ({ messages }: ModelRequest) => `${messages.at(-1)?.content}`;
      const model = await startScriptedModel(
        (request) => {
          // The coding agent asks beside its work what to call a session.
          if (/^You name conversations/.test(`${request.messages[0]?.content}`)) return { says: 'A session' };
          return script.shift()?.(lastOf(request)) ?? { says: 'Done.' };
        },
        () => props.shift() ?? { default_generation_settings: { n_ctx: 32_768 } },
      );
      await use({ model: { url: model.url, names: ['qwen3'] } });
      model.stop();
    },
    { scope: 'worker' },
  ],
};

export const test = base.extend<object, Script>(scriptedModel);
