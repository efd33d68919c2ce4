import type { ParseKeys } from 'i18next';
import { useTranslation } from 'react-i18next';
import { useArrowSelection } from '../use-arrow-selection.ts';
import styles from './survey-option.module.css';
import { SurveyOption } from './survey-option.tsx';
import { type OwnWords, SurveyOptionWithInput } from './survey-option-with-input.tsx';

interface SurveyOptionsProps<Value extends string> {
  /** The question. */
  label: string;
  name: string;
  options: readonly { value: Value; labelKey: ParseKeys<'onboarding'> }[];
  selected: Value | null;
  onSelect: (value: Value) => void;
  /** Side by side instead of one below the other. */
  inRow?: boolean;
  /** A last option with a text of its own, which is cleared when another option is selected. */
  ownWords?: OwnWords & { value: Value };
}

export function SurveyOptions<Value extends string>({
  label,
  name,
  options,
  selected,
  onSelect,
  inRow = false,
  ownWords,
}: SurveyOptionsProps<Value>) {
  const { t } = useTranslation('onboarding');
  const keys = inRow ? (['ArrowLeft', 'ArrowRight'] as const) : (['ArrowUp', 'ArrowDown'] as const);
  const values = options.map(({ value }) => value);
  if (ownWords) values.push(ownWords.value);
  const select = (value: Value) => {
    onSelect(value);
    if (value !== ownWords?.value) ownWords?.onTextChange('');
  };
  useArrowSelection({ values, selected, onSelect: select, keys });

  return (
    <div role="radiogroup" aria-label={label} className={inRow ? styles.row : styles.column}>
      {options.map(({ value, labelKey }) => (
        <SurveyOption
          key={value}
          name={name}
          value={value}
          label={t(labelKey)}
          selected={value === selected}
          onSelect={() => select(value)}
        />
      ))}
      {ownWords && (
        <SurveyOptionWithInput
          {...ownWords}
          name={name}
          selected={selected === ownWords.value}
          onSelect={() => select(ownWords.value)}
        />
      )}
    </div>
  );
}
