import type { DownloadItem, Session, WebContents } from 'electron';
import type { OfferedDownload } from '#shared/embedded-browser/offered-download.ts';

/**
 * Holds back the downloads of web pages for which the user has not clicked. The dialog of the system would take the focus
 * away, and a page could open any number of them.
 */
export class UnclickedDownloads {
  readonly #isAgentActing: (guestId: number) => boolean;
  readonly #offer: (guest: WebContents, download: OfferedDownload) => void;
  readonly #guarded = new WeakSet<Session>();
  /** The one that each page offers. Until the user has answered, the page can't download anything else. */
  readonly #offered = new WeakMap<WebContents, string>();
  readonly #accepted = new WeakMap<WebContents, string>();
  /** Pages for which the system asks at the moment where to save a file. */
  readonly #asking = new WeakSet<WebContents>();

  constructor(
    isAgentActing: (guestId: number) => boolean,
    offer: (guest: WebContents, download: OfferedDownload) => void,
  ) {
    this.#isAgentActing = isAgentActing;
    this.#offer = offer;
  }

  guardSession(session: Session): void {
    if (this.#guarded.has(session)) return;
    this.#guarded.add(session);
    session.on('will-download', (event, item, guest) => {
      if (!guest || this.#mayBegin(item, guest)) return;
      event.preventDefault();
      if (this.#offered.has(guest) || this.#asking.has(guest)) return;
      const url = item.getURL();
      // Pages can also make a file themselves, whose URL may have no host.
      const host = URL.parse(new URL(url).origin)?.host ?? new URL(guest.getURL()).host;
      this.#offered.set(guest, url);
      this.#offer(guest, { name: item.getFilename(), host });
    });
  }

  answer(guest: WebContents, isAccepted: boolean): void {
    const url = this.#offered.get(guest);
    this.#offered.delete(guest);
    if (url === undefined || !isAccepted) return;
    this.#accepted.set(guest, url);
    guest.downloadURL(url);
  }

  #mayBegin(item: DownloadItem, guest: WebContents): boolean {
    const isAccepted = this.#accepted.get(guest) === item.getURL();
    const isClicked = item.hasUserGesture() && !this.#isAgentActing(guest.id);
    if (!isAccepted && (!isClicked || this.#asking.has(guest))) return false;
    this.#accepted.delete(guest);
    this.#asking.add(guest);
    const end = () => this.#asking.delete(guest);
    item.on('updated', () => item.getSavePath() && end());
    item.once('done', end);
    return true;
  }
}
