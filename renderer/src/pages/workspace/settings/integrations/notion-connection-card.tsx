/*
 * Shows the Notion connection and lets the user make or end it. The card draws what
 * useNotionConnection returns. Connecting fetches an address, starts waiting and opens the
 * browser; waiting makes the list query poll, and a record that turns up ends it with a toast. The
 * wait also ends by itself at the limit or when the browser cannot be opened.
 */
import { useEffect, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { toast } from 'sonner';
import { Button } from '#renderer/shared/components/controls/button.tsx';
import { StateLabel } from '#renderer/shared/components/feedback/state-label.tsx';
import { areaLog } from '#shared/log/area-log.ts';
import type { Integration } from '#shared/service-api/integrations.ts';
import styles from '../connection-card.module.css';
import { formatMoment } from '../format-moment.ts';
import { integrationsApi, openInBrowser } from './integrations-api.ts';

const log = areaLog('IntegrationsSettings');

/** A connection that is made later shows itself when the list is read again. */
const WAITING_LIMIT_MS = 120_000;

export function NotionConnectionCard() {
  const { t, i18n } = useTranslation('settings');
  const { integration, isWaiting, isBusy, connect, disconnect, isConnecting, isDisconnecting } =
    useNotionConnection();
  // Stays undefined or null without a record, and the line with the date is then left out.
  const connectedAt = integration && formatMoment(integration.connected_at, i18n.language);
  return (
    <article className={styles.card} data-ui="integrations-settings.notion-card">
      <span className={styles.mark} aria-hidden="true">
        N
      </span>
      <div className={styles.text}>
        <header data-ui="integrations-settings.notion-header">
          <h3>
            {t('notion')}
            {integration && (
              <StateLabel tone="good" data-ui="integrations-settings.notion-connected-badge">
                {t('integrationConnectedBadge')}
              </StateLabel>
            )}
          </h3>
          <p>{t('notionDescription')}</p>
        </header>
        <div className={styles.state} data-ui="integrations-settings.notion-content">
          {integration ? (
            <>
              <p>
                {t('connectedWorkspace')}{' '}
                <strong>{integration.workspace_name ?? t('notionWorkspaceFallback')}</strong>
              </p>
              {connectedAt && <p>{t('notionConnectedAt', { date: connectedAt })}</p>}
            </>
          ) : (
            <p>{t(isWaiting ? 'notionWaitingForApproval' : 'notionConnectInstruction')}</p>
          )}
        </div>
      </div>
      {integration ? (
        <Button
          size="small"
          disabled={isBusy}
          loading={isDisconnecting}
          data-ui="integrations-settings.notion-disconnect-button"
          onClick={() => void disconnect(integration)}
        >
          {t('disconnectIntegration')}
        </Button>
      ) : (
        <Button
          size="small"
          disabled={isBusy}
          loading={isConnecting || isWaiting}
          data-ui="integrations-settings.notion-connect-button"
          onClick={() => void connect()}
        >
          {t(isWaiting ? 'connecting' : 'connectIntegration')}
        </Button>
      )}
    </article>
  );
}

/**
 * Holds the waiting flag that drives the rest: it sets the pace of the list query, arms the timer
 * and decides whether a record is news. The two mutations bring their own pending flags.
 */
function useNotionConnection() {
  const { t } = useTranslation('settings');
  const [isWaiting, setIsWaiting] = useState(false);
  const { data: integration } = integrationsApi.useNotionMcpIntegration({ isWaiting });
  const { mutateAsync: requestAddress, isPending: isConnecting } = integrationsApi.useConnectNotionMcp();
  const { mutateAsync: remove, isPending: isDisconnecting } = integrationsApi.useDisconnectNotionMcp();

  // Waiting gives up without a word after 120 seconds. The cleanup clears the timer when the
  // waiting ends sooner or the card goes away, so an old timer cannot cut a later attempt short.
  useEffect(() => {
    if (!isWaiting) return;
    const timer = setTimeout(() => setIsWaiting(false), WAITING_LIMIT_MS);
    return () => clearTimeout(timer);
  }, [isWaiting]);

  // Only a record seen while waiting brings the toast; one that was there when the settings opened
  // passes silently. Clearing the flag first keeps the next run of this effect from repeating the
  // toast.
  useEffect(() => {
    if (!isWaiting || !integration) return;
    setIsWaiting(false);
    toast.success(t('notionConnectSuccess'));
  }, [isWaiting, integration, t]);

  const connect = async () => {
    try {
      const address = await requestAddress();
      // Set before the browser is opened, so that the list is already being polled when the user
      // agrees. If opening fails, the catch takes it back and the button is free again.
      setIsWaiting(true);
      await openInBrowser(address);
    } catch (error) {
      setIsWaiting(false);
      log.error('Notion MCP 연결 시작 실패:', error);
      toast.error(t('notionConnectFailed'));
    }
  };
  const disconnect = async ({ auth_type }: Integration) => {
    try {
      // The kind comes from the record itself, since Notion may be connected as mcp_oauth or
      // rest_oauth and the service is told which one to remove.
      await remove({ authType: auth_type });
      toast.success(t('notionDisconnectSuccess'));
    } catch (error) {
      log.error('Notion MCP 연결 해제 실패:', error);
      toast.error(t('notionDisconnectFailed'));
    }
  };
  const isBusy = isConnecting || isDisconnecting || isWaiting;
  return { integration, isWaiting, isBusy, isConnecting, isDisconnecting, connect, disconnect };
}
