import type { Context } from 'hono';
import { html } from 'hono/html';
import { page } from '../http/page.ts';
import type { Mail } from './mailer.ts';

export function mailsPage(c: Context, mails: readonly Mail[]) {
  const content = mails.length === 0 ? html`<p>No mail has been sent yet.</p>` : html`${mails.map(article)}`;
  return page(c, { language: 'en', title: 'Mails', wide: true }, content);
}

function article({ receiver, subject, body, link, sent_at }: Mail) {
  return html`<article>
    <h2>${subject}</h2>
    <small>${receiver}, ${sent_at}</small>
    <p>${body}</p>
    <a href="${link}">Open the link</a>
  </article>`;
}
