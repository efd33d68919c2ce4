import type { LanguageCode } from '#shared/i18n/language.ts';
import { type UnitName, unitName } from '../answers/tables/amount-in-unit.ts';
import type { Wishes } from '../answers/wishes.ts';

const texts = {
  ko: {
    limits: '이 서비스에는 언어 모델이 없어 답변 길이, 언어, 금액 단위에 대한 지침만 따릅니다.',
    understood: (wishes: string) => `이 글에서 읽은 지침: ${wishes}.`,
    nothing: '이 글에는 그런 지침이 없습니다.',
    length: { short: '짧은 답변', full: '자세한 답변' },
    language: { ko: '한국어 답변', en: '영어 답변' },
    unit: (name: UnitName) => `금액은 ${name} 단위`,
    allDigits: '금액은 원래 단위',
  },
  en: {
    limits:
      'This service has no language model. It follows wishes about length, language and the unit of amounts.',
    understood: (wishes: string) => `Understood here: ${wishes}.`,
    nothing: 'This text names none of them.',
    length: { short: 'short answers', full: 'full answers' },
    language: { ko: 'answers in Korean', en: 'answers in English' },
    unit: (name: UnitName) => `amounts in units of a ${name}`,
    allDigits: 'amounts with all their digits',
  },
} satisfies Record<LanguageCode, unknown>;

/** What the rules can follow, and what they have understood of it. */
export function remarkOn({ length, language, unit }: Wishes, reader: LanguageCode): string {
  const text = texts[reader];
  const understood = [
    length && text.length[length],
    language && text.language[language],
    unit && (unit === 1 ? text.allDigits : text.unit(unitName(unit, reader))),
  ].filter(Boolean);
  return `${text.limits} ${understood.length > 0 ? text.understood(understood.join(', ')) : text.nothing}`;
}
