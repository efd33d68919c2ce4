import { Column } from '#renderer/shared/components/layout/flex.tsx';
import styles from './controls-page.module.css';
import { ControlSamples } from './samples/control-samples.tsx';
import { DialogSamples } from './samples/dialog-samples.tsx';
import { IconSamples } from './samples/icon-samples.tsx';
import { NoticeSamples } from './samples/notice-samples.tsx';
import { TypeSamples } from './samples/type-samples.tsx';

/** The shared components side by side in their states, for those who build pages with them. */
export function ControlsPage() {
  return (
    <Column as="main" className={styles.page}>
      <TypeSamples />
      <ControlSamples />
      <IconSamples />
      <NoticeSamples />
      <DialogSamples />
    </Column>
  );
}
