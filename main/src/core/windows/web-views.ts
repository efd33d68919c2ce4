import { session, type WebContents } from 'electron';

type AttachListener = (guest: WebContents) => void;

/** Decides which web views pages may embed, by the session partition that each of them asks for. */
export class WebViews {
  readonly #admitted = new Map<string, AttachListener>();

  /** `onAttached` gets every web view of the partition, to restrict where it may go. */
  admit(partition: string, onAttached: AttachListener): void {
    this.#admitted.set(partition, onAttached);
  }

  guard(page: WebContents): void {
    page.on('will-attach-webview', (event, webPreferences, { partition = '' }) => {
      if (!this.#admitted.has(partition)) {
        event.preventDefault();
        return;
      }
      // The markup of the page could ask for more than a browser gives to web pages.
      delete webPreferences.preload;
      Object.assign(webPreferences, {
        nodeIntegration: false,
        nodeIntegrationInSubFrames: false,
        contextIsolation: true,
        sandbox: true,
        webSecurity: true,
        webviewTag: false,
      });
    });
    page.on('did-attach-webview', (_event, guest) => {
      for (const [partition, onAttached] of this.#admitted)
        if (guest.session === session.fromPartition(partition)) onAttached(guest);
    });
  }
}
