import styles from './survey-option.module.css';
import { SurveyOption, type SurveyOptionProps } from './survey-option.tsx';

export interface OwnWords {
  label: string;
  placeholder: string;
  text: string;
  onTextChange: (text: string) => void;
}

/** An option that becomes a text field when it is selected. */
export function SurveyOptionWithInput({
  placeholder,
  text,
  onTextChange,
  ...option
}: SurveyOptionProps & OwnWords) {
  if (!option.selected) return <SurveyOption {...option} dimmed />;
  return (
    <input
      // biome-ignore lint/a11y/noAutofocus: whoever chose it wants to type.
      autoFocus
      aria-label={option.label}
      placeholder={placeholder}
      value={text}
      className={styles.text}
      onChange={(event) => onTextChange(event.target.value)}
    />
  );
}
