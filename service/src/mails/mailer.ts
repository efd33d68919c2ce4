import type { LanguageCode } from '#shared/i18n/language.ts';
import type { Database } from '../storage/database.ts';
import { type MailKind, mailTexts } from './mail-texts.ts';

export interface Mail {
  id: number;
  receiver: string;
  subject: string;
  body: string;
  link: string;
  sent_at: string;
}

/** Mail never leaves this machine: it is printed and kept for whoever runs the service. */
export class Mailer {
  readonly #sql: Database['sql'];
  readonly #print: (line: string) => void;

  constructor({ sql }: Database, print: (line: string) => void) {
    this.#sql = sql;
    this.#print = print;
  }

  send(kind: MailKind, receiver: string, language: LanguageCode, link: string): void {
    const { subject, body } = mailTexts[language][kind];
    this.#sql.run`
      insert into mails (receiver, subject, body, link, sent_at)
      values (${receiver}, ${subject}, ${body}, ${link}, ${new Date().toISOString()})`;
    this.#print(`Mail to ${receiver}: ${subject}\n  ${link}`);
  }

  /** Newest first. */
  sent(): Mail[] {
    return this.#sql.all<Mail>`select * from mails order by id desc`;
  }
}
