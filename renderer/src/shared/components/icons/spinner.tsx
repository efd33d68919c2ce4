import type { IconProps } from './icon-props.ts';
import styles from './spinner.module.css';
import { SpinnerIcon } from './spinner-icon.tsx';

/** Shows that work goes on; the text beside it says which. */
export function Spinner({ size, className = '' }: IconProps) {
  return <SpinnerIcon size={size} className={`${styles.spinner} ${className}`} />;
}
