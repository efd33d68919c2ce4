import { Tabs } from 'radix-ui';
import type { SheetEntry } from './kit/sheet-control.ts';
import styles from './sheet-tabs.module.css';

/** Stands within the tabs that it changes between. */
export function SheetTabs({ sheets }: { sheets: readonly SheetEntry[] }) {
  return (
    <Tabs.List className={styles.tabs} data-ui="excel-viewer.sheets">
      {sheets.map(({ id, name }) => (
        // The grid is the same for all of them.
        <Tabs.Trigger key={id} value={id} aria-controls={undefined} className={styles.tab}>
          {name}
        </Tabs.Trigger>
      ))}
    </Tabs.List>
  );
}
