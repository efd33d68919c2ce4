import i18next from 'i18next';
import type { BrowserAct } from '#shared/embedded-browser/browser-tools.ts';

/** What the user is asked to allow: an act in the browser, or reading a page that the user has opened. */
export type Question = BrowserAct | { kind: 'read'; label: string; host: string };

/** What the agent wants to do, in one line, and what a site would get by it. */
export function describeQuestion(question: Question): { summary: string; detail?: string } {
  const { kind, host } = question;
  const label = asRead(question.label);
  const browser = i18next.getFixedT(null, 'content', 'mainContent.browser');
  if (kind !== 'send')
    return { summary: browser(`acts.${kind === 'visit' ? 'open' : kind}`, { label, host }) };
  const content = asRead(question.content ?? '');
  const summary = browser(label ? 'acts.send' : 'acts.sendUnnamed', { label, host });
  return { summary, detail: browser('sent', { host, content }) };
}

/** Some characters reverse what follows, so that a page could make one name look like another. */
function asRead(text: string): string {
  return text.replaceAll(/\p{Bidi_Control}/gu, '');
}
