import type { ReactNode } from 'react';
import styles from './settings-section.module.css';

interface SettingsSectionProps {
  title: ReactNode;
  introduction?: ReactNode;
  children: ReactNode;
}

/** Entries under a heading. */
export function SettingsSection({ title, introduction, children }: SettingsSectionProps) {
  return (
    <section className={styles.section}>
      <h2 className={styles.title}>{title}</h2>
      {introduction && <p className={styles.introduction}>{introduction}</p>}
      {children}
    </section>
  );
}

interface SettingsEntryProps {
  label: ReactNode;
  /** Stands after the label. */
  hint?: ReactNode;
  /** Stands small under the label. */
  note?: ReactNode;
  /** The control that the label belongs to. */
  controlId?: string;
  'data-ui'?: string;
  /** Stands at the end of the line. */
  children: ReactNode;
}

export function SettingsEntry({ label, hint, note, controlId, children, ...rest }: SettingsEntryProps) {
  const Label = controlId ? 'label' : 'span';
  return (
    <div {...rest} className={note ? `${styles.entry} ${styles.tall}` : styles.entry}>
      <span className={styles.label}>
        <Label htmlFor={controlId}>{label}</Label> {hint}
        {note && <small>{note}</small>}
      </span>
      <span className={styles.value}>{children}</span>
    </div>
  );
}
