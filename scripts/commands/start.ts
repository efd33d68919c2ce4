import { once } from 'node:events';
import { join, resolve } from 'node:path';
import { build, findOutdated } from '../building/build.ts';
import { ensureChromium } from '../lib/chromium.ts';
import { projectRoot } from '../lib/project.ts';
import { type RunningService, startService } from '../lib/service.ts';
import { takeTurn } from '../lib/turn.ts';
import { BUILT_PROGRAM, ensureElectron, launchApplication, runsOnElectron } from '../running/application.ts';
import { findRunningService, leaveServiceAddress } from '../running/service-address.ts';
import { findApplication, untilNoneRuns } from '../running/until-none-runs.ts';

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
  const { application, service } = await launch(folder, userData, applicationArgs);
  try {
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
    if (service) await stopOnceUnused(service, folder, userData, stopping);
    return stopping.aborted ? 0 : (code ?? 1);
  } finally {
    await service?.stop();
  }
}

/** Only one of two starts at the same time starts the service, for the applications of both. */
async function launch(folder: string, userData: string, args: string[]) {
  using _turn = takeTurnIn(folder);
  const running = await findRunningService(folder);
  const outdated = findOutdated();
  const service = running
    ? undefined
    : await startService(join(folder, 'service'), { isBuilt: !outdated.includes('service') });
  // Meanwhile the service starts.
  if (outdated.length > 0) await build();
  const address = running ?? service?.address ?? '';
  const application = launchApplication({
    userData,
    settings: {
      apiBaseUrl: address,
      autoUpdateEnabled: false,
      firstFolder: join(projectRoot, 'service/samples'),
      ...JSON.parse(process.env.TORVAN_SETTINGS || '{}'),
    },
    args,
    program: BUILT_PROGRAM,
  });
  if (service) {
    leaveServiceAddress(folder, address);
    announceHeadless();
  }
  return { application, service };
}

/**
 * Another start may have been faster with its application, which needs this one's service. The lock keeps further starts
 * from finding the service between the last look for such an application and the service's end.
 */
async function stopOnceUnused(
  service: RunningService,
  folder: string,
  userData: string,
  stopping: AbortSignal,
): Promise<void> {
  for (;;) {
    await untilNoneRuns(userData, stopping);
    using _turn = takeTurnIn(folder);
    if (await findApplication(userData)) continue;
    await service.stop();
    return;
  }
}

function takeTurnIn(folder: string): Disposable {
  return takeTurn(join(folder, 'start.lock'));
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
