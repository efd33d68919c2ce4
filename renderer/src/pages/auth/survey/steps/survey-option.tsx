import styles from './survey-option.module.css';

export interface SurveyOptionProps {
  /** The question that it answers. */
  name: string;
  value: string;
  label: string;
  selected: boolean;
  /** Less prominent than the others. */
  dimmed?: boolean;
  onSelect: () => void;
}

export function SurveyOption({ name, value, label, selected, dimmed, onSelect }: SurveyOptionProps) {
  return (
    <label className={dimmed ? `${styles.option} ${styles.dimmed}` : styles.option}>
      <input
        type="radio"
        name={name}
        value={value}
        checked={selected}
        className="visually-hidden"
        onChange={onSelect}
      />
      {label}
    </label>
  );
}
