import type { ParseKeys } from 'i18next';
import type { ReactNode } from 'react';
import { useTranslation } from 'react-i18next';
import { useArrowSelection } from '../use-arrow-selection.ts';
import styles from './survey-option.module.css';
import { SurveyOption } from './survey-option.tsx';

interface SurveyOptionsProps<Value extends string> {
  /** The question. */
  label: string;
  name: string;
  options: readonly { value: Value; labelKey: ParseKeys<'onboarding'> }[];
  /** Every value that the arrow keys reach. */
  values: readonly Value[];
  selected: Value | null;
  onSelect: (value: Value) => void;
  /** Side by side instead of one below the other. */
  inRow?: boolean;
  /** A last option that asks for more. */
  children?: ReactNode;
}

export function SurveyOptions<Value extends string>({
  label,
  name,
  options,
  values,
  selected,
  onSelect,
  inRow = false,
  children,
}: SurveyOptionsProps<Value>) {
  const { t } = useTranslation('onboarding');
  const keys = inRow ? (['ArrowLeft', 'ArrowRight'] as const) : (['ArrowUp', 'ArrowDown'] as const);
  useArrowSelection({ values, selected, onSelect, keys });
  return (
    <div role="radiogroup" aria-label={label} className={inRow ? styles.row : styles.column}>
      {options.map(({ value, labelKey }) => (
        <SurveyOption
          key={value}
          name={name}
          value={value}
          label={t(labelKey)}
          selected={value === selected}
          onSelect={() => onSelect(value)}
        />
      ))}
      {children}
    </div>
  );
}
