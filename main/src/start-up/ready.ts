import type { BuildSettings } from '#shared/settings/build-settings.ts';
import { AuthBootstrap } from './auth-bootstrap.ts';
import { createServiceContainer, type ServiceContainer } from './container.ts';
import type { EarlyServices } from './early-services.ts';
import { StartupDiagnostics } from './log/startup-diagnostics.ts';
import { logFailedStep, logStep } from './log/startup-log.ts';
import { openWindowOnRequest, quitWithLastWindow } from './without-windows.ts';

/** From the moment the application may open windows until its first one stands; fails when none can. */
export async function runReadySequence(early: EarlyServices, settings: BuildSettings): Promise<void> {
  const diagnostics = new StartupDiagnostics();
  diagnostics.begin();
  const services = createServices(early, settings, diagnostics.userDataPath);
  const { features } = services;
  try {
    diagnostics.open(services.diagnosticsApp);
    await startTexts(services);
    await startPageProtocol(services);
    services.ipcRegistrar.autoRegisterAllIPCs(features.handlers);
    logStep('ipc', 'ipc_registered');
    services.closeGuard.init();
    logStep('close-guard', 'close_guard_init_finished');
    features.endWithApplication();
    quitWithLastWindow(services);
    await offerUpdate(services);
    await openFirstWindow(services);
  } catch (error) {
    await features.dispose();
    throw error;
  }
}

function createServices(
  early: EarlyServices,
  settings: BuildSettings,
  userDataPath: string | null,
): ServiceContainer {
  const payload = { userDataPath };
  logStep('bootstrap', 'container_init_started', payload);
  try {
    const services = createServiceContainer(early, settings);
    logStep('bootstrap', 'container_init_finished');
    return services;
  } catch (error) {
    logFailedStep({ module: 'bootstrap', event: 'container_init_failed', level: 'fatal', payload, error });
    console.error('[MAIN] container init 실패', error);
    throw error;
  }
}

/** The menu stands before anybody signs in: the sign-in window has it too. */
async function startTexts(services: ServiceContainer): Promise<void> {
  try {
    await services.i18nService.init();
    services.menuLanguageRefresher.init();
    await services.applicationMenuService.generate();
    logStep('i18n', 'i18n_init_finished');
  } catch (error) {
    logFailedStep({ module: 'i18n', event: 'i18n_init_failed', error });
    console.error('[MAIN] i18n init 실패', error);
  }
}

async function startPageProtocol({ appProtocolService }: ServiceContainer): Promise<void> {
  try {
    await appProtocolService.init();
    logStep('app-protocol', 'protocol_init_finished');
  } catch (error) {
    logFailedStep({ module: 'app-protocol', event: 'protocol_init_failed', error });
    throw error;
  }
}

/** Lasts until the user has answered. Whatever happens to the update, the application starts. */
async function offerUpdate({ autoUpdateService }: ServiceContainer): Promise<void> {
  logStep('auto-update', 'auto_update_init_started');
  try {
    await autoUpdateService.init();
    logStep('auto-update', 'auto_update_init_finished');
  } catch (error) {
    logFailedStep({ module: 'auto-update', event: 'auto_update_init_failed', error });
  }
}

/** Links and second launches have waited until now, since what they open needs every service. */
async function openFirstWindow(services: ServiceContainer): Promise<void> {
  const authBootstrap = new AuthBootstrap(services);
  openWindowOnRequest(services, authBootstrap);
  await authBootstrap.run('startup');
  services.deepLinkService.init();
}
