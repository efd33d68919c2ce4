import { once } from 'node:events';
import { join, resolve } from 'node:path';
import { build, isServiceBuilt } from '../building/build.ts';
import { ensureChromium } from '../lib/chromium.ts';
import { projectRoot } from '../lib/project.ts';
import { startService } from '../lib/service.ts';
import { takeTurn } from '../lib/turn.ts';
import { BUILT_PROGRAM, ensureElectron, launchApplication, runsOnElectron } from '../running/application.ts';
import { findRunningService, leaveServiceAddress } from '../running/service-address.ts';
import { untilNoneRuns } from '../running/until-none-runs.ts';

if (runsOnElectron()) ensureElectron();
else ensureChromium();
if (process.argv.includes('--smoke')) {
  // Only this needs what attaches to the application.
  const { startForAMoment } = await import('../running/smoke.ts');
  await build();
  const applicationArgs = process.argv.slice(2).filter((arg) => arg !== '--smoke');
  process.exitCode = await startForAMoment(applicationArgs, endAsked());
} else {
  process.exitCode = await start(process.argv.slice(2));
}

/** Runs until the application ends. Started again meanwhile, it reaches the running one. */
async function start(applicationArgs: string[]): Promise<number> {
  const folder = resolve(process.env.TORVAN_DATA || join(projectRoot, '.data'));
  const userData = join(folder, 'application');
  const { address, service } = await findOrStartService(folder);
  try {
    if (service) announceHeadless();
    const application = launchApplication({
      userData,
      settings: {
        apiBaseUrl: address,
        autoUpdateEnabled: false,
        firstFolder: join(projectRoot, 'service/samples'),
        ...JSON.parse(process.env.TORVAN_SETTINGS || '{}'),
      },
      args: applicationArgs,
      program: BUILT_PROGRAM,
    });
    const stopping = endAsked();
    stopping.addEventListener('abort', () => application.kill('SIGTERM'));
    const ended = once(application, 'exit');
    try {
      await Promise.race([service?.ready, ended]);
    } catch (error) {
      // Its window would open on nothing.
      application.kill('SIGTERM');
      await ended;
      throw error;
    }
    const [code] = await ended;
    // A second start may have been faster with its application, which needs this one's service.
    if (service) await untilNoneRuns(userData, stopping);
    return stopping.aborted ? 0 : (code ?? 1);
  } finally {
    await service?.stop();
  }
}

/** Only one of two starts at the same time starts the service, and answers with it. */
async function findOrStartService(folder: string) {
  using _turn = takeTurn(join(folder, 'start.lock'));
  const running = await findRunningService(folder);
  const service = running
    ? undefined
    : await startService(join(folder, 'service'), { isBuilt: isServiceBuilt() });
  // Meanwhile the service starts.
  await build();
  const address = running ?? service?.address ?? '';
  if (service) leaveServiceAddress(folder, address);
  return { address, service };
}

/** From here on who asks for the end lets the application end in order; before, everything just stops. */
function endAsked(): AbortSignal {
  const stopping = new AbortController();
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) process.on(signal, () => stopping.abort());
  return stopping.signal;
}

function announceHeadless(): void {
  if (runsOnElectron() || process.env.DISPLAY || process.env.WAYLAND_DISPLAY) return;
  console.log('No display: the windows open unseen. "npm run pictures" takes pictures of every page.');
}
