import { type KeyboardEvent, useState } from 'react';
import { useTranslation } from 'react-i18next';
import styles from './page-field.module.css';

interface PageFieldProps {
  pageNumber: number;
  pagesCount: number;
  onChange(pageNumber: number): void;
}

/** The number of the current page, which can be edited, and the number of pages. */
export function PageField({ pageNumber, pagesCount, onChange }: PageFieldProps) {
  const { t } = useTranslation('viewers');
  const [typed, setTyped] = useState<string>();

  const finish = () => {
    const wanted = Number.parseInt(typed ?? '', 10);
    if (wanted > 0) onChange(wanted);
    setTyped(undefined);
  };
  const finishByKey = ({ key }: KeyboardEvent) => {
    if (key === 'Enter') finish();
  };

  return (
    <span className={styles.field}>
      <input
        aria-label={t('pdf.pageNumber')}
        inputMode="numeric"
        value={typed ?? pageNumber}
        style={{ width: `${String(pagesCount).length + 1.5}ch` }}
        onFocus={({ currentTarget }) => currentTarget.select()}
        onChange={({ currentTarget }) => setTyped(currentTarget.value)}
        onBlur={finish}
        onKeyDown={finishByKey}
      />
      {`/ ${pagesCount}`}
    </span>
  );
}
