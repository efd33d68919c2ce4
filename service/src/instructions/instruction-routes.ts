import { type Context, Hono } from 'hono';
import { normalizeLanguage } from '#shared/i18n/language.ts';
import { Instructions, InstructionsRequest } from '#shared/service-api/instructions.ts';
import type { Sessions } from '../accounts/sessions.ts';
import { type SignedIn, signedIn } from '../accounts/signed-in.ts';
import { readWishes } from '../answers/wishes.ts';
import { reply } from '../http/reply.ts';
import { readBody } from '../http/requests.ts';
import type { ServiceSettings } from '../settings/service-settings.ts';
import type { InstructionStore } from './instruction-store.ts';
import { remarkOn } from './remark.ts';

interface Needs {
  sessions: Sessions;
  instructions: InstructionStore;
  settings: ServiceSettings;
}

export function instructionRoutes({ sessions, instructions, settings }: Needs) {
  const answer = (c: Context<SignedIn>) => {
    const text = instructions.of(c.var.accountId);
    const language = normalizeLanguage(c.req.header('Accept-Language'));
    // A language model reads them itself.
    const remark = text && !settings.model ? remarkOn(readWishes(text), language) : undefined;
    return reply(c, Instructions, { text, remark });
  };
  return new Hono()
    .get('/users/me/instructions', signedIn(sessions), answer)

    .put('/users/me/instructions', signedIn(sessions), async (c) => {
      const { text } = await readBody(c, InstructionsRequest);
      instructions.set(c.var.accountId, text.trim());
      return answer(c);
    });
}
