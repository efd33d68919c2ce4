/*
 * Runs the Kelbrin connection from the request for an address to the active record. connect
 * remembers the record as it stands, fetches the address, opens the browser and then starts
 * waiting, which makes the list query poll. Waiting ends with a newly active record, at the limit
 * or by cancel. An AbortController marks each attempt, so that late results of one given up change
 * nothing.
 */
import { useEffect, useRef, useState } from 'react';
import { hasFailed } from '#renderer/shared/account/query-client.tsx';
import { APIError } from '#shared/http/api-error.ts';
import type { Integration } from '#shared/service-api/integrations.ts';
import { integrationsApi, openInBrowser } from './integrations-api.ts';

/**
 * This is 16 minutes, after which the user is told to connect again.
 */
const WAITING_LIMIT_MS = 960_000;

type Message =
  'kelbrinUnavailable' | 'kelbrinFailed' | 'kelbrinConnected' | 'kelbrinTimeout' | 'kelbrinDisconnected';

export function useKelbrinConnection() {
  const [isWaiting, setIsWaiting] = useState(false);
  const [isBusy, setIsBusy] = useState(false);
  const [message, setMessage] = useState<Message | null>(null);
  const query = integrationsApi.useKelbrinIntegration({ isWaiting });
  const integration = query.data;
  /** As it was when the last connecting began. */
  const formerIntegration = useRef<Integration | null>(null);
  /** Aborted when its user no longer waits for what it brings. */
  const attempt = useRef<AbortController>(undefined);
  // Leaving the settings gives up the attempt, so no browser opens for an address that arrives
  // afterwards.
  useEffect(() => () => attempt.current?.abort(), []);

  useEffect(() => {
    if (!isWaiting) return;
    const timer = setTimeout(() => {
      setIsWaiting(false);
      setMessage('kelbrinTimeout');
    }, WAITING_LIMIT_MS);
    return () => clearTimeout(timer);
  }, [isWaiting]);

  useEffect(() => {
    if (!isWaiting || !integration || !isNewlyActive(integration, formerIntegration.current)) return;
    setIsWaiting(false);
    setMessage('kelbrinConnected');
  }, [isWaiting, integration]);

  const connect = async () => {
    attempt.current?.abort();
    attempt.current = new AbortController();
    const { signal } = attempt.current;
    // Taken before the request, so that the record is compared with its state before the user
    // could agree.
    formerIntegration.current = integration ?? null;
    setIsBusy(true);
    setMessage(null);
    try {
      const address = await integrationsApi.connectKelbrin();
      // The signal is not handed to the request, which runs on; only its result is dropped.
      // Returning here also skips setIsBusy below, since cancel has already reset it or a newer
      // attempt now owns it.
      if (signal.aborted) return;
      await openInBrowser(address);
      if (signal.aborted) return;
      setIsWaiting(true);
    } catch (error) {
      if (signal.aborted) return;
      // Status 404 means that the service does not offer the integration. Other statuses, and
      // errors that are no APIError such as a browser that did not open, count as a failure.
      const isOffered = !(error instanceof APIError) || error.status !== 404;
      setMessage(isOffered ? 'kelbrinFailed' : 'kelbrinUnavailable');
    }
    setIsBusy(false);
  };
  const cancel = () => {
    attempt.current?.abort();
    setIsWaiting(false);
    setIsBusy(false);
  };
  const disconnect = async () => {
    setIsBusy(true);
    try {
      // Resolves only after the list has been read again, so the buttons stay disabled until then.
      await integrationsApi.disconnectKelbrin();
      setMessage('kelbrinDisconnected');
    } catch {
      setMessage('kelbrinFailed');
    }
    setIsBusy(false);
  };

  return {
    integration,
    isWaiting,
    isBusy: isBusy || integration === undefined,
    message: message ?? (hasFailed(query) ? ('kelbrinFailed' as const) : null),
    connect,
    cancel,
    disconnect,
  };
}

/** Connecting again may renew the record that is there. */
function isNewlyActive(integration: Integration, former: Integration | null): boolean {
  return (
    integration.status === 'active' &&
    (former?.status !== 'active' ||
      former.id !== integration.id ||
      former.connected_at !== integration.connected_at)
  );
}
