/*
 * Gives the samples their frame: `Section` puts a heading over a group, and `Sample` sets a
 * caption beside the states passed as its children.
 */
import type { ReactNode } from 'react';
import styles from './sample.module.css';

export function Section({ title, children }: { title: string; children: ReactNode }) {
  return (
    <section className={styles.section}>
      <h2>{title}</h2>
      {children}
    </section>
  );
}

export function Sample({ name, children }: { name: string; children: ReactNode }) {
  return (
    <div className={styles.sample}>
      <span className={styles.caption}>{name}</span>
      <div className={styles.states}>{children}</div>
    </div>
  );
}
