import { EventEmitter } from 'node:events';
import type { Display } from 'electron';
import { headlessScreen } from '../browser/headless-screen.ts';
import { requireReady } from '../environment/readiness.ts';

/** A single display with the size that Chromium uses without a screen. */
class Screen extends EventEmitter {
  getPrimaryDisplay(): Display {
    requireReady("The 'screen' module can't be used before the app 'ready' event");
    return {
      id: 1,
      label: '',
      bounds: headlessScreen,
      workArea: headlessScreen,
      size: headlessScreen,
      workAreaSize: headlessScreen,
      nativeOrigin: { x: 0, y: 0 },
      scaleFactor: 1,
      rotation: 0,
      internal: true,
      detected: true,
      colorDepth: 24,
      colorSpace: '',
      depthPerComponent: 8,
      displayFrequency: 60,
      monochrome: false,
      accelerometerSupport: 'unavailable',
      touchSupport: 'unavailable',
      maximumCursorSize: headlessScreen,
    };
  }

  getAllDisplays(): Display[] {
    return [this.getPrimaryDisplay()];
  }

  getDisplayNearestPoint(): Display {
    return this.getPrimaryDisplay();
  }

  getDisplayMatching(): Display {
    return this.getPrimaryDisplay();
  }

  getCursorScreenPoint(): { x: number; y: number } {
    requireReady("The 'screen' module can't be used before the app 'ready' event");
    return { x: 0, y: 0 };
  }
}

export const screen = new Screen();
