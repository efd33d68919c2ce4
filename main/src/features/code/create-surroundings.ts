import { join } from 'node:path';
import type { BuildSettings } from '#shared/settings/build-settings.ts';
import type { Surroundings } from './agent/sessions/surroundings.ts';
import { createEgressProxies } from './egress/egress-proxies.ts';
import { egressProxyEnv } from './egress/egress-proxy-env.ts';
import { egressHostsForApproval } from './egress/hosts.ts';
import type { RunGit } from './git/run-git.ts';
import { installPreviewCommand } from './preview/preview-command.ts';
import { createPreviewServers, type PreviewServersOptions } from './preview/preview-servers.ts';
import { createFolderAccessStore } from './sandbox/folder-access-store.ts';
import { findRepositoryPaths } from './sandbox/repository-paths.ts';
import { isSandboxed, wrapInSandbox } from './sandbox/sandbox-profile.ts';

export interface SurroundingsOptions extends Required<PreviewServersOptions> {
  userDataPath: string;
  settings: Pick<BuildSettings, 'codeAllowedHosts' | 'codeAwsHosts' | 'codeSearchHost'>;
  gatewayUrl(): string;
  runGit: RunGit;
}

/** Puts together what each agent server runs in: the preview command, the egress proxy and, on macOS, the sandbox. */
export function createSurroundings(options: SurroundingsOptions) {
  const { userDataPath, settings, gatewayUrl, runGit, onOpenRequest } = options;
  const sandboxed = isSandboxed(process.env);
  const folderAccessStore = createFolderAccessStore(join(userDataPath, 'code', 'folder-access.json'));
  const previewServers = createPreviewServers({ onOpenRequest });
  const egressProxies = createEgressProxies({ settings, gatewayUrl });

  const surroundings: Surroundings = {
    sandboxed,
    accessOf: (folder) => folderAccessStore.get(folder),

    async prepare({ owner, folder, home, access }) {
      const preview = await previewServers.serve(owner, folder);
      const { binDir, env } = await installPreviewCommand(home, preview, { sandboxed });
      const extraHosts = access.aws ? [settings.codeAwsHosts] : [];
      const proxyUrl = await egressProxies.startEgressProxyFor(owner, extraHosts, folder);
      const prepared = { binDir, env: { ...env, ...egressProxyEnv(proxyUrl, home) } };
      if (!sandboxed) return prepared;
      const { writablePaths, protectedPaths } = await findRepositoryPaths(runGit, folder);
      const sandbox = {
        protectedPaths,
        allowEnvFiles: access.envFiles,
        allowAws: access.aws,
        privatePaths: [userDataPath],
      };
      return {
        ...prepared,
        wrap: ({ program, args }) => wrapInSandbox(program, args, [...writablePaths, home], sandbox),
      };
    },

    hostsForApproval: (action, resources) => egressHostsForApproval(settings, action, resources),
    allowHosts: (owner, folder, hosts) => egressProxies.allowEgressHosts(owner, folder, hosts),

    release(owner) {
      void previewServers.stop(owner);
      void egressProxies.stopOwnerProxies(owner);
    },
  };

  return {
    surroundings,
    folderAccessStore,
    previewServers,
    async stopAll(): Promise<void> {
      await Promise.all([previewServers.stopAll(), egressProxies.stopAll()]);
    },
  };
}
