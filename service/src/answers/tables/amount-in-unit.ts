import type { LanguageCode } from '#shared/i18n/language.ts';
import { isMoney, readQuantity } from './quantity.ts';

const names = {
  1e3: { en: 'thousand', ko: '천' },
  1e4: { en: 'ten thousand', ko: '만' },
  1e6: { en: 'million', ko: '백만' },
  1e7: { en: 'ten million', ko: '천만' },
  1e8: { en: 'hundred million', ko: '억' },
  1e9: { en: 'billion', ko: '십억' },
} as const;

export type UnitName = string;

export function unitName(unit: number, language: LanguageCode): UnitName {
  return names[unit as keyof typeof names]?.[language] ?? '';
}

/** "£12,345.00" in thousands is "£12.35 thousand". What is no money stays as it is, and so does less than one unit. */
export function amountInUnit(amount: string, unit: number, language: LanguageCode): string {
  const quantity = readQuantity(amount);
  const name = unitName(unit, language);
  if (!quantity || !name || !isMoney(quantity) || Math.abs(quantity.value) < unit) return amount;
  const { value, before, after } = quantity;
  const size = Math.abs(value / unit).toLocaleString('en', { maximumFractionDigits: 2 });
  const sign = value < 0 ? '-' : '';
  return `${sign}${before}${size}${language === 'en' ? ' ' : ''}${name}${after && ` ${after.trim()}`}`;
}
