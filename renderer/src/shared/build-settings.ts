import type { BuildSettings } from '#shared/settings/build-settings.ts';

/** The main process hands its settings to the pages beside them, so both always agree. */
export const buildSettings: BuildSettings = await fetch('./build-settings.json').then((answer) =>
  answer.json(),
);
