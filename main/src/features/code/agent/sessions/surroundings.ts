import type { FolderAccess } from '#shared/ipc/namespaces/code.ts';
import type { Command } from '../harness/harness-driver.ts';

export interface FolderRequest {
  /** The page that works there. */
  owner: number;
  folder: string;
  /** Where the agent server keeps everything of this folder. */
  home: string;
  access: FolderAccess;
}

/** What an agent server is started with. */
export interface PreparedFolder {
  /** Programs that the agent may call by name. */
  binDir?: string;
  env: Record<string, string>;
  /** Locks the server in, with all that it starts. */
  wrap?(command: Command): Command;
}

/** What stands around the agent in its folder: the way to the preview, the guarded way out, the sandbox. */
export interface Surroundings {
  /** The system keeps the agent inside its folder, whatever it runs. */
  readonly sandboxed: boolean;
  accessOf(folder: string): FolderAccess;
  /** Before each start of a server; what was prepared for this folder before is replaced. */
  prepare(request: FolderRequest): Promise<PreparedFolder>;
  /** The hosts that an approval opens. */
  hostsForApproval(action: string, resources: readonly string[]): string[];
  allowHosts(owner: number, folder: string, hosts: readonly string[]): void;
  /** The page has gone, and all that was prepared for it goes. */
  release(owner: number): void;
}

/** An agent on its own: nothing is shown, nothing holds it but its approvals. */
export const noSurroundings: Surroundings = {
  sandboxed: false,
  accessOf: () => ({ envFiles: false, aws: false }),
  prepare: async () => ({ env: {} }),
  hostsForApproval: () => [],
  allowHosts() {},
  release() {},
};
