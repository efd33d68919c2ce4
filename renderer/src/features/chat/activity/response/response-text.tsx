import { Info } from 'lucide-react';
import { useMemo, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { Segments } from '#renderer/shared/components/controls/segments.tsx';
import type { StoredResponse } from '#shared/service-api/conversations.ts';
import { CalculationResponse, ReadResponse, SearchResponse } from '#shared/service-api/tool-responses.ts';
import { CalculationView } from './calculation-view.tsx';
import { parseBeginning } from './parse-beginning.ts';
import { ReadView } from './read-view.tsx';
import { SearchView } from './search-view.tsx';
import styles from './tool-response.module.css';
import { ValueView } from './value-view.tsx';

interface ResponseTextProps extends StoredResponse {
  /** The part that has been loaded so far. */
  text: string;
  isWhole: boolean;
}

/** Shows a response in readable form or as raw text. */
export function ResponseText({ text, isWhole, length, truncated }: ResponseTextProps) {
  const { t } = useTranslation('chat', { keyPrefix: 'activity' });
  const [view, setView] = useState('readable');
  const { value, search, reading, calculation } = useMemo(() => {
    const parsed = parseBeginning(text);
    return {
      value: parsed,
      search: SearchResponse.safeParse(parsed).data,
      reading: ReadResponse.safeParse(parsed).data,
      calculation: CalculationResponse.safeParse(parsed).data,
    };
  }, [text]);

  const readable = () => {
    if (search) return <SearchView {...search} />;
    if (reading) return <ReadView {...reading} isWhole={isWhole} />;
    if (calculation) return <CalculationView {...calculation} />;
    return <ValueView value={value} isLarge={length > LARGE} />;
  };
  const label = search || reading || calculation ? t('viewer.readable') : t('response.structured');
  const raw = { value: 'raw', label: t('response.raw') };
  const shown = value === undefined ? 'raw' : view;
  return (
    <>
      <header>
        <Segments
          label={t('response.title')}
          labelHidden
          options={value === undefined ? [raw] : [{ value: 'readable', label }, raw]}
          value={shown}
          onChange={setView}
        />
        {isWhole && <span title={t('response.charsLabel')}>{t('response.chars', { count: length })}</span>}
      </header>
      <div className={styles.body}>
        {truncated && (
          <p className={styles.note}>
            <Info size={14} strokeWidth={1.75} aria-hidden="true" />
            {t('viewer.truncated')}
          </p>
        )}
        {shown === 'raw' ? <pre>{text}</pre> : readable()}
      </div>
    </>
  );
}

/** The length in characters from which a note says that the response is large. */
const LARGE = 2000;
