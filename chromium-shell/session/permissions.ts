import type { Protocol } from 'devtools-protocol';
import type { Session as ElectronSession } from 'electron';
import type { BrowserContext } from './browser-context.ts';

type ElectronHandler = NonNullable<Parameters<ElectronSession['setPermissionRequestHandler']>[0]>;
type Permission = Parameters<ElectronHandler>[1];
/** No page asks here, so there is none to tell of. */
type RequestHandler =
  | ((page: never, permission: Permission, answer: (isGranted: boolean) => void, details: never) => void)
  | null;

/** Chromium's descriptions of those that it lets others decide about. */
const DESCRIPTORS: Partial<Record<Permission, Protocol.Browser.PermissionDescriptor[]>> = {
  'clipboard-read': [{ name: 'clipboard-read' }],
  'clipboard-sanitized-write': [{ name: 'clipboard-write' }],
  geolocation: [{ name: 'geolocation' }],
  'idle-detection': [{ name: 'idle-detection' }],
  media: [{ name: 'camera' }, { name: 'microphone' }],
  midi: [{ name: 'midi' }],
  notifications: [{ name: 'notifications' }],
  'window-management': [{ name: 'window-management' }],
};

/** As in Electron, pages get whatever they ask for until somebody decides. Here the answers are asked for beforehand. */
export class Permissions {
  #handler: RequestHandler = null;
  #context: BrowserContext | undefined;

  setHandler(handler: RequestHandler): void {
    this.#handler = handler;
    if (this.#context) this.applyTo(this.#context);
  }

  applyTo(context: BrowserContext): void {
    this.#context = context;
    for (const permission of Object.keys(DESCRIPTORS) as Permission[]) {
      const decide = (isGranted: boolean) => {
        for (const descriptor of DESCRIPTORS[permission] ?? []) context.setPermission(descriptor, isGranted);
      };
      if (this.#handler) this.#handler(null as never, permission, decide, null as never);
      else decide(true);
    }
  }
}
