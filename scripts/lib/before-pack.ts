import { join } from 'node:path';
import { type AfterPackContext, Arch } from 'electron-builder';
import { ensureCodeHarness } from './code-harness.ts';
import { projectRoot } from './project.ts';

/** Installers bring the programs of the coding agent, each those of its platform. The packager calls this. */
export default function beforePack({ packager, electronPlatformName, arch }: AfterPackContext): void {
  const architecture = Arch[arch];
  const folder = join('out/code-harness', `${packager.platform.buildConfigurationKey}-${architecture}`);
  ensureCodeHarness({ folder: join(projectRoot, folder), platform: electronPlatformName, architecture });
}
