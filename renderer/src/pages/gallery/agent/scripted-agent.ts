import type { CodeAgentEvent, TranscriptItem } from '#shared/code/events.ts';
import type { ChangedFile, CodeSessionInfo, GitStatus } from '#shared/ipc/namespaces/code.ts';
import type { PageBridge } from '#shared/ipc/types.ts';

export interface Scene {
  /**
   * Not read by the agent below: the page uses it to open the code view without a session id.
   */
  isNew?: boolean;
  /** The agent cannot start, and why. */
  failure?: string;
  /**
   * Laid over the defaults that `start` answers with, so a scene names only what differs.
   */
  session?: Partial<CodeSessionInfo>;
  history?: TranscriptItem[];
  /** What happens once the history has been read. */
  events?: CodeAgentEvent[];
  /**
   * Its mere presence makes the folder a repository; see `gitStatus`.
   */
  git?: Partial<GitStatus>;
  changedFiles?: ChangedFile[];
  patch?: string;
  /** The answer to every prompt, an event in each frame. */
  answer?: CodeAgentEvent[];
  /** What each terminal prints. */
  output?: string;
}

const noRepository: GitStatus = {
  isRepo: false,
  branch: null,
  hasRemote: false,
  hasUpstream: false,
  ahead: 0,
  behind: 0,
  files: [],
};

/** An agent that has done what the scene says, and does nothing more. */
export function publishScriptedAgent(scene: Scene): void {
  const listeners: { event: string; listener: (value: never) => void }[] = [];
  // An event that nobody listens for is dropped.
  const emit = (event: string, value: unknown) => {
    for (const each of listeners) if (each.event === event) each.listener(value as never);
  };
  const done = <Data>(data: Data) => Promise.resolve({ ok: true as const, data });
  let terminals = 0;

  const code: Partial<PageBridge['code']> = {
    models: () => done([{ id: 'swift', label: 'Swift 5' }]),
    start: async ({ projectPath, sessionId = null, model }) =>
      scene.failure
        ? { ok: false, error: scene.failure }
        : done({
            sessionId,
            projectPath,
            model,
            sandboxed: true,
            access: { envFiles: false, aws: false },
            autoApprove: false,
            runningSince: null,
            ...scene.session,
          }),
    history: () => {
      // The timer fires after the promise returned below has been handled, so the events come on
      // top of the history and are not overtaken by it. Each further call of `history` plays them
      // again.
      setTimeout(() => {
        for (const event of scene.events ?? []) emit('event', event);
      });
      return done(scene.history ?? []);
    },
    sendPrompt: () => {
      // A copy, because `shift` below empties the list. Without it a second prompt would find no
      // answer left in the scene.
      const events = [...(scene.answer ?? [])];
      const go = () => {
        const event = events.shift();
        // Ends the chain of frames. The `long` scene has 202 events, so its answer takes 202
        // frames.
        if (!event) return;
        emit('event', event);
        requestAnimationFrame(go);
      };
      requestAnimationFrame(go);
      return done('0');
    },
    pendingApprovals: () => done([]),
    changedFiles: () => done(scene.changedFiles ?? []),
    respondApproval: () => done(undefined),
    previewStatic: () => done('http://127.0.0.1:4100/'),
    // `{ branch: 'main' }` alone gives a repository on main, with no remote and no changed files.
    // Without `git` the result is `noRepository` as it stands.
    gitStatus: () => done({ ...noRepository, isRepo: scene.git !== undefined, ...scene.git }),
    gitDiff: () => done(scene.patch ?? ''),
    terminalOpen: () => {
      terminals++;
      const id = `terminal-${terminals}`;
      // Sent later, so that the caller has the id before data arrives under it.
      setTimeout(() => emit('terminalData', { id, data: scene.output ?? '' }));
      return done(id);
    },
    terminalResize: () => done(undefined),
    terminalLeave: () => done(undefined),
    terminalClose: () => done(undefined),
    setListener(event, listener) {
      const entry = { event, listener: listener as unknown as (value: never) => void };
      listeners.push(entry);
      return () => void listeners.splice(listeners.indexOf(entry), 1);
    },
  };
  const app = { setCloseActivePanelShortcutEnabled: () => done(undefined), setListener: () => () => {} };
  // Both hand back the text they were given, unchanged.
  const auth = { sealText: done<string>, unsealText: done<string> };
  Object.assign(window.torvan, { app, auth, code });
}
