import { findChromium } from '#chromium-shell/browser/find-chromium.ts';
import { installOnDebian } from './debian-packages.ts';
import { Obstacle } from './obstacle.ts';

/** On Debian as root it is installed; elsewhere the user is told how to. */
export function ensureChromium(): string {
  const found =
    findChromium() ??
    (installOnDebian('chromium', 'chromium-sandbox', 'fonts-noto-cjk') ? findChromium() : undefined);
  if (!found) {
    throw new Obstacle(
      'Torvan needs Chromium, Chrome or Edge here: install one (on Debian or Ubuntu "apt install chromium") or name its program in TORVAN_CHROMIUM.',
    );
  }
  return found;
}
