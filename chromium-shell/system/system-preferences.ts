import { EventEmitter } from 'node:events';

/** Nothing on this machine has to be granted first. */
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
