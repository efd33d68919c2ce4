import type { LanguageCode } from '#shared/i18n/language.ts';
import type { Database } from '../storage/database.ts';

type MailKind = 'verifyAddress' | 'resetPassword';

interface MailText {
  subject: string;
  body: string;
}

const mailTexts: Record<LanguageCode, Record<MailKind, MailText>> = {
  ko: {
    verifyAddress: {
      subject: 'Torvan 이메일 주소를 확인해 주세요',
      body: 'Torvan에 가입해 주셔서 감사합니다. 아래 링크를 열면 이메일 주소 확인이 끝납니다. 직접 가입하지 않으셨다면 이 메일을 무시하셔도 됩니다.',
    },
    resetPassword: {
      subject: 'Torvan 비밀번호 재설정',
      body: '아래 링크에서 새 비밀번호를 정할 수 있습니다. 직접 요청하지 않으셨다면 이 메일을 무시하셔도 됩니다. 비밀번호는 그대로 유지됩니다.',
    },
  },
  en: {
    verifyAddress: {
      subject: 'Confirm your e-mail address for Torvan',
      body: 'Thank you for signing up to Torvan. Open the link below to confirm your e-mail address. If you did not sign up, you can ignore this mail.',
    },
    resetPassword: {
      subject: 'Reset your Torvan password',
      body: 'Open the link below to choose a new password. If you did not ask for this, you can ignore this mail; your password stays as it is.',
    },
  },
};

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
