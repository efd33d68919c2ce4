import type { FolderAccess } from '#shared/ipc/namespaces/code.ts';
import type { Command } from '../harness/harness-driver.ts';

export interface FolderRequest {
  /** The id of the page that works in the folder. */
  owner: number;
  folder: string;
  /** Where the agent server keeps its sessions, settings and caches for this folder. */
  home: string;
  access: FolderAccess;
}

/** What an agent server is started with. */
export interface PreparedFolder {
  /** Programs that the agent may call by name. */
  binDir?: string;
  env: Record<string, string>;
  /** Wraps the server's command so that it runs in the sandbox, with all programs that it starts. */
  wrap?(command: Command): Command;
}

/** What an agent server gets for its folder: the preview, the proxy to the network and the sandbox. */
export interface Surroundings {
  /** Whether the agent runs in a sandbox that keeps it in its folder. */
  readonly sandboxed: boolean;
  accessOf(folder: string): FolderAccess;
  /** Called before each start of a server. Replaces what was prepared for this folder before. */
  prepare(request: FolderRequest): Promise<PreparedFolder>;
  /** The hosts that an approval opens. */
  hostsForApproval(action: string, resources: readonly string[]): string[];
  allowHosts(owner: number, folder: string, hosts: readonly string[]): void;
  /** Removes all that was prepared for the page. */
  release(owner: number): void;
}

/** Neither preview, proxy nor sandbox: only approvals limit the agent. */
export const noSurroundings: Surroundings = {
  sandboxed: false,
  accessOf: () => ({ envFiles: false, aws: false }),
  prepare: async () => ({ env: {} }),
  hostsForApproval: () => [],
  allowHosts() {},
  release() {},
};
