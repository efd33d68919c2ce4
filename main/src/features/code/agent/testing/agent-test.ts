import { EventEmitter, once } from 'node:events';
import { mkdir, mkdtemp, realpath, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Cookies } from 'electron';
import { ensureCodeHarness } from '#scripts/lib/code-harness.ts';
import { startTestService, type TestSettings } from '#service/testing/start-service.ts';
import { TestClient } from '#service/testing/test-client.ts';
import type { ApprovalDecision, ApprovalRequested, CodeAgentEvent } from '#shared/code/events.ts';
import { Processes } from '../../../../core/processes/processes.ts';
import { lookForHarness } from '../harness/binaries.ts';
import { buildHarnessConfig } from '../harness/harness-config.ts';
import { HarnessDriver, type HarnessDriverOptions } from '../harness/harness-driver.ts';
import { Gateway } from '../service/gateway.ts';
import { CodeSessionManager } from '../sessions/session-manager.ts';
import { noSurroundings } from '../sessions/surroundings.ts';

/** A folder to work in, the local service with its gateway, and the real agent server. */
export async function startAgentTest(settings: TestSettings = {}) {
  await using cleanup = new AsyncDisposableStack();
  const binaries = lookForHarness([ensureCodeHarness()]);
  if (!binaries) throw new Error('The coding agent is missing');
  const root = await realpath(await mkdtemp(join(tmpdir(), 'torvan-code-')));
  cleanup.defer(() => rm(root, { recursive: true, force: true }));
  const folder = join(root, 'project');
  await mkdir(folder);
  const service = cleanup.adopt(await startTestService(settings), (started) => started.stop());
  const client = await TestClient.signedIn(service);
  const processes = cleanup.adopt(new Processes(), (all) => all.dispose());
  const owned = cleanup.move();

  return {
    root,
    folder,
    service,
    client,
    processes,
    binaries,
    async startDriver({
      model = 'anthropic/claude-sonnet-5-5',
      sandboxed = false,
      home = join(root, 'home'),
      context,
      ...options
    }: Partial<HarnessDriverOptions> & {
      model?: string;
      sandboxed?: boolean;
      /** How many tokens our own model takes in. */
      context?: number;
    } = {}): Promise<HarnessDriver> {
      const { token } = (await client.post('/core/code/token')).body;
      const gatewayUrl = `${service.address}/core/code/v1`;
      const config = buildHarnessConfig({ gatewayUrl, token, model, sandboxed, home });
      if (context) config.provider.torvan.models['qwen3.8-27b'].limit = { context, output: context / 4 };
      const driver = new HarnessDriver({
        processes,
        binaries,
        home,
        keptFiles: join(root, 'kept'),
        cwd: folder,
        config,
        ...options,
      });
      owned.defer(() => driver.stop());
      await driver.start();
      return driver;
    },
    /** A session manager, with `next` to wait for the events that it sends to pages. */
    createManager() {
      const published: CodeAgentEvent[] = [];
      const changed = new EventEmitter();
      const manager = new CodeSessionManager({
        accountFolder: () => join(root, 'data'),
        findBinaries: async () => binaries,
        gateway: new Gateway({
          fetch,
          settings: { apiBaseUrl: service.address, codeServiceBaseUrl: '' },
          env: {},
          sharedSession: { cookies: signInOf(client) },
        }),
        surroundings: noSurroundings,
        publish(_owner, event) {
          published.push(event);
          changed.emit('event');
        },
        createDriver: (options) => new HarnessDriver({ ...options, processes }),
      });
      owned.defer(() => manager.stopAll());
      /** Waits for the next event of this type and drops all before it. */
      async function next<Type extends CodeAgentEvent['type']>(type: Type) {
        for (;;) {
          const event = published.shift();
          if (event?.type === type) return event as CodeAgentEvent & { type: Type };
          if (!event) await once(changed, 'event');
        }
      }
      return { manager, next };
    },
    stop: () => owned.disposeAsync(),
  };
}

/** The cookies of a session that this client has signed in. */
function signInOf({ cookies }: TestClient): Cookies {
  return { get: async () => [...cookies].map(([name, value]) => ({ name, value })) } as unknown as Cookies;
}

export interface TurnRecord {
  events: CodeAgentEvent[];
  approvals: ApprovalRequested[];
  /** What the agent said. */
  text: string;
  /** The results of its tools. */
  summaries: string[];
  end: CodeAgentEvent & { type: 'turn_ended' };
}

/** Sends a prompt, answers each request for approval, and returns what happened until the turn's end. */
export async function takeTurn(
  driver: HarnessDriver,
  sessionId: string,
  prompt: string | string[],
  decide: ApprovalDecision | ((request: ApprovalRequested) => ApprovalDecision) = 'once',
): Promise<TurnRecord> {
  const events: CodeAgentEvent[] = [];
  const { promise: ended, resolve, reject } = Promise.withResolvers<TurnRecord['end']>();
  const stopListening = driver.onEvent((id, event) => {
    if (id !== sessionId) return;
    events.push(event);
    if (event.type === 'turn_ended') resolve(event);
    if (event.type !== 'approval_requested') return;
    const decision = typeof decide === 'function' ? decide(event) : decide;
    driver.respondApproval(sessionId, event.requestId, decision).catch(reject);
  });
  try {
    await driver.sendPrompt(sessionId, [prompt].flat().join('\n'));
    const end = await ended;
    return {
      events,
      end,
      approvals: events.filter((event) => event.type === 'approval_requested'),
      text: events.flatMap((event) => (event.type === 'message_delta' ? event.text : [])).join(''),
      summaries: events.flatMap((event) => (event.type === 'tool_finished' ? event.summary : [])),
    };
  } finally {
    stopListening();
  }
}
