import type { OnBeforeRequestListenerDetails, Session } from 'electron';

/** Blocks requests for which `mayLoad` answers false or fails. It is asked about every redirect as well. */
export function filterRequests(
  session: Session,
  mayLoad: (details: OnBeforeRequestListenerDetails) => Promise<boolean>,
): void {
  session.webRequest.onBeforeRequest((details, answer) => {
    mayLoad(details).then(
      (isAllowed) => answer({ cancel: !isAllowed }),
      () => answer({ cancel: true }),
    );
  });
}
