import styles from './survey-option.module.css';
import { SurveyOption } from './survey-option.tsx';

interface SurveyOptionWithInputProps {
  name: string;
  value: string;
  label: string;
  placeholder: string;
  selected: boolean;
  text: string;
  onSelect: () => void;
  onTextChange: (text: string) => void;
}

/** An option that asks for the answer in the user's own words once it is chosen. */
export function SurveyOptionWithInput({
  placeholder,
  text,
  onTextChange,
  ...option
}: SurveyOptionWithInputProps) {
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
