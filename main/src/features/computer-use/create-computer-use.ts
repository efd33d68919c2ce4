import { app, shell } from 'electron';
import type { BuildSettings } from '#shared/settings/build-settings.ts';
import type { ConfigService } from '../../core/config/config-service.ts';
import type { Feature } from '../../core/feature.ts';
import type { I18nService } from '../../core/i18n/i18n-service.ts';
import type { Processes } from '../../core/processes/processes.ts';
import type { NotificationGate } from '../../core/shell/notification-gate.ts';
import type { WindowManager } from '../../core/windows/window-manager.ts';
import { createAccessPolicy } from './access/access-policy.ts';
import { displays } from './displays.ts';
import type { GetDriver } from './driver/computer-driver.ts';
import { computerPlatform } from './driver/computer-platform.ts';
import { createComputerDriver } from './driver/create-computer-driver.ts';
import { createComputerUseHandlers } from './handlers.ts';
import { ComputerUseOverlay } from './overlay/computer-use-overlay.ts';
import { findProjects } from './pc-tools/find-projects.ts';
import { NO_PROJECTS } from './pc-tools/places.ts';
import { createScreenExecutor } from './screen/create-screen-executor.ts';
import { createScreenToolRunner } from './screen/tool-runner.ts';
import { ComputerUseService } from './service/computer-use-service.ts';
import { osPermissions } from './service/os-permissions.ts';
import { createRunSession } from './session/create-run-session.ts';

export interface ComputerUseOptions {
  settings: BuildSettings;
  configService: Pick<ConfigService, 'get' | 'set'>;
  i18nService: Pick<I18nService, 'translate'>;
  processes: Processes;
  notificationGate: NotificationGate;
  windowManager: Pick<WindowManager, 'getAllWindows' | 'broadcastToWindows' | 'getProjectPathForWindow'>;
  projectService: { getRecentProjects(limit: number): Promise<string[]> };
}

/** Lets the agent use other desktop applications. */
export function createComputerUse(options: ComputerUseOptions) {
  const { settings, processes } = options;
  const { getDriver, close } = createComputerDriver({ processes, settings });
  let service: ComputerUseService | undefined;
  const getService = () => {
    service ??= createService(options, getDriver);
    return service;
  };
  return {
    services: {},
    handlers: [
      createComputerUseHandlers({
        service: getService,
        async projectsOf(window) {
          if (!settings.pcToolsEnabled) return NO_PROJECTS;
          const projectPath = window && options.windowManager.getProjectPathForWindow(window);
          return findProjects(projectPath, (limit) => options.projectService.getRecentProjects(limit));
        },
      }),
    ],
    async dispose() {
      service?.dispose();
      await close();
    },
  } satisfies Feature;
}

function createService(options: ComputerUseOptions, driver: GetDriver): ComputerUseService {
  const { settings, configService: config, processes, notificationGate, windowManager } = options;
  const { translate } = options.i18nService;
  const platform = computerPlatform(settings);
  const access = createAccessPolicy({ config, driver, platform: platform ?? 'mac' });
  const overlay = new ComputerUseOverlay({ translate, appWindows: () => windowManager.getAllWindows() });
  return new ComputerUseService({
    platform,
    config,
    driver,
    access,
    overlay,
    translate,
    permissions: osPermissions(platform),
    createSession: (publish) => createRunSession({ driver, publish, overlay, notificationGate }),
    createScreen(session, ask) {
      const officeTools = settings.officeToolsEnabled;
      const executor = createScreenExecutor({
        driver,
        access,
        session,
        overlay,
        displays,
        translate,
        officeTools,
        ask,
      });
      return { executor, runner: createScreenToolRunner({ exe: executor, session }) };
    },
    direct: {
      settings,
      processes,
      moveToTrash: (path) => shell.trashItem(path),
      folders: {
        home: app.getPath('home'),
        desktop: app.getPath('desktop'),
        documents: app.getPath('documents'),
        downloads: app.getPath('downloads'),
        temp: app.getPath('temp'),
      },
    },
    publish: (state) =>
      windowManager.broadcastToWindows(({ computerUse }) => computerUse.stateChanged(state)),
    publishApprovals: (cards) =>
      windowManager.broadcastToWindows(({ computerUse }) => computerUse.approvalsChanged(cards)),
  });
}
