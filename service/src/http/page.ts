import type { Context } from 'hono';
import { html } from 'hono/html';
import type { LanguageCode } from '#shared/i18n/language.ts';

type Content = ReturnType<typeof html>;

const style = `
  :root { color-scheme: light dark; --line: light-dark(#dcdde1, #3a3b40); --accent: light-dark(#2f5fd0, #7da2ff); }
  * { box-sizing: border-box; }
  body { margin: 0; padding: 12vh 24px 48px; font: 15px/1.6 system-ui, sans-serif; word-break: keep-all;
    color: light-dark(#1d1e21, #e6e6e9); background: light-dark(#f7f7f8, #1b1c1f); }
  main { max-width: 400px; margin: 0 auto; }
  main.wide { max-width: 720px; }
  h1 { margin: 0 0 8px; font-size: 20px; line-height: 1.4; }
  h2 { margin: 0; font-size: 15px; }
  p { margin: 0 0 16px; }
  small, .error { font-size: 13px; }
  small { color: light-dark(#66686e, #a2a4ab); }
  .error { color: light-dark(#b3261e, #ff9c94); }
  article { padding: 16px 0; border-top: 1px solid var(--line); overflow-wrap: anywhere; }
  article p { margin: 4px 0; }
  a { color: var(--accent); }
  form { display: grid; gap: 8px; margin: 0 0 16px; }
  input, button, .button { width: 100%; min-height: 40px; padding: 8px 12px; border-radius: 6px;
    border: 1px solid var(--line); font: inherit; color: inherit; background: light-dark(#fff, #232428); }
  button, .button { display: block; text-align: center; text-decoration: none; cursor: pointer; }
  .primary { border-color: var(--accent); background: var(--accent); color: light-dark(#fff, #14151a); }
  :focus-visible { outline: 2px solid var(--accent); outline-offset: 2px; }
`;

export interface PageHead {
  language: LanguageCode;
  title: string;
  wide?: boolean;
}

/** An HTML page of the service itself. */
export function page(
  c: Context,
  { language, title, wide }: PageHead,
  content: Content,
): Response | Promise<Response> {
  // Forms need the referrer; other sites must not see the address.
  c.header('Referrer-Policy', 'same-origin');
  return c.html(html`<!doctype html>
    <html lang="${language}">
      <head>
        <meta charset="utf-8" />
        <meta name="viewport" content="width=device-width" />
        <title>${title}</title>
        <style>${style}</style>
      </head>
      <body>
        <main class="${wide ? 'wide' : ''}">
          <h1>${title}</h1>
          ${content}
        </main>
      </body>
    </html>`);
}
