import { type BuildSettings, productionSettings } from '#shared/settings/build-settings.ts';

/** Those of this deployment from the moment the page is shown. */
export const buildSettings: BuildSettings = { ...productionSettings };

/** The main process hands its settings to the pages beside them, so both always agree. */
export async function loadBuildSettings(): Promise<void> {
  const answer = await fetch('./build-settings.json');
  Object.assign(buildSettings, await answer.json());
}
