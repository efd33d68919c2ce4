import { Hono } from 'hono';
import { HTTPException } from 'hono/http-exception';
import { z } from 'zod';
import type { AccountStore } from '../accounts/account-store.ts';
import type { DiagnosticsStore } from '../diagnostics/diagnostics-store.ts';
import { replyEmpty } from '../http/reply.ts';
import { readBody } from '../http/requests.ts';
import type { Mailer } from '../mails/mailer.ts';
import { mailsPage } from '../mails/mails-page.ts';
import type { ErrorReports } from './error-reports.ts';
import { Trouble, type TroubleList } from './trouble.ts';

interface Needs {
  accounts: AccountStore;
  mailer: Mailer;
  diagnostics: DiagnosticsStore;
  troubles: TroubleList;
  errorReports: ErrorReports;
}

/** Asks for the diagnostics of a user, as support would. */
const CollectionRequest = z.object({ email: z.string() });

/** For developers and tests; other origins get no answer that a page could read. */
export function devRoutes({ accounts, mailer, diagnostics, troubles, errorReports }: Needs) {
  return new Hono()
    .get('/dev/mails', (c) => {
      const mails = mailer.sent();
      if (!c.req.header('Accept')?.includes('text/html')) return c.json({ mails });
      return mailsPage(c, mails);
    })

    .post('/dev/diagnostics', async (c) => {
      const account = accounts.byEmail((await readBody(c, CollectionRequest)).email);
      if (!account) throw new HTTPException(404, { message: 'No such account' });
      diagnostics.request(account.id);
      return replyEmpty(c);
    })

    .get('/dev/diagnostics', (c) => c.json({ uploads: diagnostics.uploads() }))

    .get('/dev/error-reports', (c) => c.json({ reports: errorReports.received() }))

    .post('/dev/trouble', async (c) => {
      troubles.add(await readBody(c, Trouble));
      return replyEmpty(c);
    })

    .delete('/dev/trouble', (c) => {
      troubles.clear();
      return replyEmpty(c);
    });
}
