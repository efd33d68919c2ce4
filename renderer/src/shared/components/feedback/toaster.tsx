import { Info } from 'lucide-react';
import type { CSSProperties } from 'react';
import { useTranslation } from 'react-i18next';
import { Toaster as ToastHost } from 'sonner';
import { AlertIcon } from '../icons/alert-icon.tsx';
import { CheckIcon } from '../icons/check-icon.tsx';
import { Spinner } from '../icons/spinner.tsx';
import styles from './toaster.module.css';

/** The toasts take their place in the middle by it. */
const width = { '--width': '340px' } as CSSProperties;

/** Where the page's toasts appear; `toast` of the package "sonner" shows them. */
export function Toaster() {
  const { t } = useTranslation('settings');
  return (
    // A dialog stays open while its user presses a toast above it.
    <div data-ignore-outside-click="">
      <ToastHost
        position="bottom-center"
        className={styles.host}
        containerAriaLabel={t('notifications.tab')}
        style={width}
        icons={{
          success: <CheckIcon size={16} />,
          error: <AlertIcon size={16} />,
          info: <Info size={16} />,
          loading: <Spinner />,
        }}
        toastOptions={{
          unstyled: true,
          classNames: {
            toast: styles.toast,
            icon: styles.icon,
            content: styles.content,
            title: styles.title,
            description: styles.description,
            actionButton: styles.action,
            cancelButton: styles.action,
          },
        }}
      />
    </div>
  );
}
