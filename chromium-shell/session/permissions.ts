import type {
  Session as ElectronSession,
  MediaAccessPermissionRequest,
  PermissionCheckHandlerHandlerDetails,
} from 'electron';
import { callUnharmed } from '../environment/announce.ts';
import type { BrowserContext, DocumentPlace } from './browser-context.ts';

type ElectronHandler = NonNullable<Parameters<ElectronSession['setPermissionRequestHandler']>[0]>;
type Permission = Parameters<ElectronHandler>[1];
/** Session handlers receive the web contents, which sessions don't know about. */
type RequestHandler = (
  page: never,
  permission: Permission,
  answer: (isGranted: boolean) => void,
  details: MediaAccessPermissionRequest,
) => void;
type CheckHandler = (
  page: never,
  permission: Permission,
  requestingOrigin: string,
  details: PermissionCheckHandlerHandlerDetails,
) => boolean;

/** A document that may request permissions. */
interface AskingDocument extends DocumentPlace {
  page: { isDestroyed(): boolean };
  url: string;
  isMainFrame: boolean;
}

/** Chromium's names of the permissions that can be set from outside. */
const NAMES: [permission: Permission, name: string, mediaType?: 'video' | 'audio'][] = [
  ['clipboard-read', 'clipboard-read'],
  ['clipboard-sanitized-write', 'clipboard-write'],
  ['geolocation', 'geolocation'],
  ['idle-detection', 'idle-detection'],
  ['keyboardLock', 'keyboard-lock'],
  ['local-fonts', 'local-fonts'],
  ['local-network-access', 'local-network-access'],
  ['loopback-network', 'loopback-network'],
  ['media', 'camera', 'video'],
  ['media', 'microphone', 'audio'],
  ['midi', 'midi'],
  ['notifications', 'notifications'],
  ['pointerLock', 'pointer-lock'],
  ['screen-wake-lock', 'screen-wake-lock'],
  ['window-management', 'window-management'],
];

/**
 * As in Electron, all permissions are granted until the application sets a handler. Chromium needs the
 * answers in advance, so handlers are called for each document before it loads.
 */
export class Permissions {
  #requestHandler: RequestHandler | null = null;
  #checkHandler: CheckHandler | null = null;
  #context: BrowserContext | undefined;
  readonly #documents = new Map<string, AskingDocument>();

  setRequestHandler(handler: RequestHandler | null): void {
    this.#requestHandler = handler;
    this.#decideAnew();
  }

  setCheckHandler(handler: CheckHandler | null): void {
    this.#checkHandler = handler;
    this.#decideAnew();
  }

  applyTo(context: BrowserContext): void {
    this.#context = context;
    this.#decideAnew();
  }

  decideFor(document: AskingDocument): void {
    this.#documents.set(`${document.embeddingOrigin} ${document.origin}`, document);
    const requestHandler = this.#requestHandler;
    if (!requestHandler) return;
    const { url: requestingUrl, isMainFrame } = document;
    const page = document.page as never;
    const securityOrigin = `${URL.parse(requestingUrl)?.protocol}//${URL.parse(requestingUrl)?.host}/`;
    for (const [permission, name, mediaType] of NAMES) {
      const details = { requestingUrl, isMainFrame, ...(mediaType && { securityOrigin }) };
      const check = this.#checkHandler;
      const isChecked =
        !check || callUnharmed(() => check(page, permission, securityOrigin, { ...details, mediaType }));
      const answer = (isGranted: boolean) => {
        // The application may have set another handler in the meantime.
        if (requestHandler === this.#requestHandler)
          this.#context?.setPermission(name, isGranted && isChecked === true, document);
      };
      const mediaTypes = mediaType && [mediaType];
      callUnharmed(() => requestHandler(page, permission, answer, { ...details, mediaTypes }));
    }
  }

  #decideAnew(): void {
    this.#context?.resetPermissions();
    if (!this.#requestHandler) for (const [, name] of NAMES) this.#context?.setPermission(name, true);
    for (const [origins, document] of this.#documents) {
      if (document.page.isDestroyed()) this.#documents.delete(origins);
      else this.decideFor(document);
    }
  }
}
