import { useTranslation } from 'react-i18next';
import { languageLabels, normalizeLanguage, supportedLanguages } from '#shared/i18n/language.ts';
import { chooseLanguage } from '../../i18n/choose-language.ts';
import { CompactSelect } from './compact-select.tsx';

const options = supportedLanguages.map((value) => ({ value, label: languageLabels[value] }));

export function LanguageSelector({ className }: { className?: string }) {
  const { t, i18n } = useTranslation();
  const current = normalizeLanguage(i18n.resolvedLanguage ?? i18n.language);
  return (
    <div data-ui="language-selector.root" className={className}>
      <span className="visually-hidden">{t('language')}</span>
      <CompactSelect
        ariaLabel={t('language')}
        options={options}
        value={current}
        onChange={(language) => {
          if (language !== current) chooseLanguage(language);
        }}
      />
    </div>
  );
}
