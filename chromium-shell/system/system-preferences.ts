import { EventEmitter } from 'node:events';

/** No permissions are needed on this system. */
class SystemPreferences extends EventEmitter {
  getMediaAccessStatus(): 'granted' {
    return 'granted';
  }

  isTrustedAccessibilityClient(): boolean {
    return true;
  }

  async askForMediaAccess(): Promise<boolean> {
    return true;
  }
}

export const systemPreferences = new SystemPreferences();
