/*
 * Draws the Kelbrin connection as a card with a state line, a message and one button. All state
 * and actions come from useKelbrinConnection; the card only turns them into translation keys. The
 * button cancels while waiting, disconnects an active record, and connects in the remaining cases.
 */
import { useTranslation } from 'react-i18next';
import { Button } from '#renderer/shared/components/controls/button.tsx';
import styles from '../connection-card.module.css';
import { formatMoment } from '../format-moment.ts';
import { useKelbrinConnection } from './use-kelbrin-connection.ts';

export function KelbrinConnectionCard() {
  const { t, i18n } = useTranslation('settings');
  const { integration, isWaiting, isBusy, message, connect, cancel, disconnect } = useKelbrinConnection();
  const isActive = integration?.status === 'active';
  const isExpired = integration?.status === 'expired';
  const connectedAt = isActive && formatMoment(integration.connected_at, i18n.language);

  // Waiting goes first, because an expired record is still in the list while the user reconnects.
  // Without that order the card would show "kelbrinExpired" instead of the waiting text.
  const state = () => {
    if (isWaiting) return 'kelbrinWaiting';
    if (isActive) return 'kelbrinConnected';
    return isExpired ? 'kelbrinExpired' : 'kelbrinInstruction';
  };
  // Needs no case for waiting, since the cancel button takes the place of this one then.
  const action = () => {
    if (isActive) return 'disconnectIntegration';
    return isExpired ? 'kelbrinReconnect' : 'connectIntegration';
  };
  return (
    <article className={styles.card} data-ui="kelbrin-card.root">
      <span className={styles.mark} aria-hidden="true">
        K
      </span>
      <div className={styles.text}>
        <h3>{t('kelbrinName')}</h3>
        <p>{t('kelbrinDescription')}</p>
        <div className={styles.state}>
          <p data-ui="kelbrin-card.status">{t(state())}</p>
          {connectedAt && <p>{t('kelbrinConnectedAt', { date: connectedAt })}</p>}
          <p
            role="status"
            data-ui="kelbrin-card.message"
            // The line above says the same to those who see it.
            className={message === state() ? 'visually-hidden' : styles.message}
          >
            {message && t(message)}
          </p>
        </div>
      </div>
      {isWaiting ? (
        <Button size="small" data-ui="kelbrin-card.cancel" onClick={cancel}>
          {t('kelbrinCancel')}
        </Button>
      ) : (
        <Button
          size="small"
          disabled={isBusy}
          data-ui="kelbrin-card.connect"
          onClick={() => void (isActive ? disconnect() : connect())}
        >
          {t(action())}
        </Button>
      )}
    </article>
  );
}
