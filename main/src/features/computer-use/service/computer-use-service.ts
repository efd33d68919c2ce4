import type { ComputerApprovalCard } from '#shared/computer-use/approval-cards.ts';
import type {
  ComputerPlatform,
  InstalledApp,
  PermissionKind,
  PermissionStatus,
} from '#shared/computer-use/apps.ts';
import type { ComputerRunState, PublishedRunState } from '#shared/computer-use/run-state.ts';
import type {
  ComputerCapability,
  ComputerToolCall,
  ComputerToolResult,
} from '#shared/computer-use/tool-calls.ts';
import type { ConfigService } from '../../../core/config/config-service.ts';
import type { Translate } from '../../../core/i18n/i18n-service.ts';
import type { AccessPolicy } from '../access/access-policy.ts';
import { type GetDriver, HelperError } from '../driver/computer-driver.ts';
import type { Overlay, PanelAnswer, PanelQuestion } from '../overlay/overlay.ts';
import type { ProjectContext } from '../pc-tools/places.ts';
import type { ScreenExecutor } from '../screen/screen-executor.ts';
import type { ScreenToolRunner } from '../screen/tool-runner.ts';
import { ResumeTimeoutError, RunStoppedError } from '../session/run-faults.ts';
import type { RunSession } from '../session/run-session.ts';
import { ComputerToolError, toolError, unexpectedError } from '../tool-error.ts';
import type { TurnCall } from '../turn-call.ts';
import { AppApprovals } from './app-approvals.ts';
import { ApprovalCards } from './approval-cards.ts';
import { DirectTools, type DirectToolsOptions } from './direct-tools.ts';
import { InstalledApps } from './installed-apps.ts';
import type { OsPermissions } from './os-permissions.ts';
import { familyOf, isSwitchedOn, switchLabels } from './tool-families.ts';
import { type Turn, Turns } from './turns.ts';

type Ask = (question: PanelQuestion) => Promise<PanelAnswer>;

export interface ComputerUseServiceOptions {
  /** Null where applications can't be controlled. */
  platform: ComputerPlatform | null;
  config: Pick<ConfigService, 'get' | 'set'>;
  permissions: OsPermissions;
  driver: GetDriver;
  access: AccessPolicy;
  overlay: Overlay;
  translate: Translate;
  createSession(publish: (state: ComputerRunState) => void): RunSession;
  createScreen(session: RunSession, ask: Ask): { executor: ScreenExecutor; runner: ScreenToolRunner };
  /** The tools that work without the screen. */
  direct: Pick<DirectToolsOptions, 'settings' | 'processes' | 'folders' | 'moveToTrash'>;
  publish(state: PublishedRunState): void;
  publishApprovals(cards: ComputerApprovalCard[]): void;
}

const UNSUPPORTED = toolError('failed', '이 OS에서는 컴퓨터 조작을 지원하지 않는다.');

/**
 * Runs the agent's tool calls for other applications: checks whether they are allowed, asks the user, and
 * publishes the state to all windows.
 */
export class ComputerUseService {
  readonly #options: ComputerUseServiceOptions;
  readonly #turns = new Turns();
  readonly #cards: ApprovalCards;
  readonly #session: RunSession;
  readonly #executor: ScreenExecutor;
  readonly #runner: ScreenToolRunner;
  readonly #approvals: AppApprovals;
  readonly #installedApps: InstalledApps;
  readonly #directTools: DirectTools;

  constructor(options: ComputerUseServiceOptions) {
    this.#options = options;
    this.#cards = new ApprovalCards(options.publishApprovals);
    this.#session = options.createSession((state) => {
      // Calls may be waiting for an application or a helper program that hangs.
      if (state.status === 'stopped') this.#turns.get(state.turnId)?.stopCalls();
      options.publish(this.#withConversation(state));
    });
    const ask: Ask = (question) => this.#ask(question);
    const { executor, runner } = options.createScreen(this.#session, ask);
    this.#executor = executor;
    this.#runner = runner;
    // Without a platform the value doesn't matter, because all calls are refused.
    const collaborators = { ...options, platform: options.platform ?? 'mac', session: this.#session };
    this.#approvals = new AppApprovals({ ...collaborators, cards: this.#cards, ask });
    this.#installedApps = new InstalledApps(collaborators);
    this.#directTools = new DirectTools({
      ...collaborators,
      ...options.direct,
      cards: this.#cards,
      executor,
    });
  }

  permissionStatus(): PermissionStatus {
    return this.#options.permissions.status();
  }

  openPermissionSettings(kind: PermissionKind): Promise<void> {
    return this.#options.permissions.openSettings(kind);
  }

  async listInstalledApps(): Promise<InstalledApp[]> {
    return this.#options.platform ? this.#installedApps.list() : [];
  }

  async appIcons(paths: readonly string[]): Promise<Record<string, string>> {
    return this.#options.platform ? this.#installedApps.icons(paths) : {};
  }

  async capability(projects: ProjectContext): Promise<ComputerCapability | null> {
    const { platform, access, config } = this.#options;
    if (!platform) return null;
    const mode = access.mode();
    const hasScreen = isSwitchedOn(config, 'screen');
    return {
      mode,
      platform,
      ...(!hasScreen && { screen: false }),
      ...(!hasScreen && mode !== 'off' && { switched_off: ['screen'] }),
      ...(await this.#directTools.capability(projects)),
    };
  }

  /** Returns refusals and failures as results for the agent. */
  async runTool(
    call: ComputerToolCall,
    page: number,
    projects: Promise<ProjectContext>,
  ): Promise<ComputerToolResult> {
    const turn = this.#turns.open(call.turnId, call.conversationId, page);
    if (call.toolName === 'computer_request_enable') return this.#requestEnable(turn, call.input);
    const refusal = this.#refusalOf(call);
    if (refusal) return refusal;
    // Read before the first `await`: after a stop, `turn.call` has a new signal, which is not aborted.
    const turnCall = turn.call;
    try {
      const direct = this.#directTools.run(turn, call, projects);
      if (direct) return await direct;
      return (await this.#missingPermission(turn)) ?? (await this.#run(turn, turnCall, call));
    } catch (error) {
      return resultOf(error);
    }
  }

  cancel(turnId: string, done = false): void {
    this.#turns.get(turnId)?.stopCalls();
    this.#cards.cancelTurn(turnId);
    this.#session.end(turnId, done);
  }

  endTurn(turnId: string, done = false): void {
    this.cancel(turnId, done);
    this.#options.access.endTurn(turnId);
    this.#executor.reset(turnId);
    this.#turns.delete(turnId);
  }

  releaseConversation(conversationId: string, done = false): void {
    for (const { id } of this.#turns.ofConversation(conversationId)) this.endTurn(id, done);
  }

  /** For a page that was closed or reloaded, and therefore can't end its turns itself. */
  releasePage(page: number): void {
    for (const { id } of this.#turns.ofPage(page)) {
      this.#cards.cancelAllOf(id);
      this.endTurn(id);
    }
  }

  get approvals(): ComputerApprovalCard[] {
    return this.#cards.list;
  }

  decide(cardId: string, decision: string): void {
    const card = this.#cards.find(cardId);
    if (card?.kind === 'confirm') this.#options.overlay.answerPanel(PANEL_ANSWERS[decision] ?? 'deny');
    else this.#cards.answer(cardId, decision);
  }

  resume(): void {
    this.#session.resume();
  }

  stop(): void {
    this.#session.stop('user_stop');
  }

  get state(): ComputerRunState {
    return this.#session.state;
  }

  /** Ending the turns also closes the panel and answers open questions. */
  dispose(): void {
    for (const { id } of this.#turns.all) this.endTurn(id);
  }

  #refusalOf({ turnId, toolName }: ComputerToolCall): ComputerToolResult | undefined {
    const { platform, access, config } = this.#options;
    const { state } = this.#session;
    // A pause for the user's input ends by itself. That input may have been the answer to a question of this
    // conversation, which therefore must not be refused.
    const isBusy = state.status === 'paused' && state.reason !== 'user_input';
    if (isBusy && state.turnId !== turnId) {
      const message =
        '다른 대화의 컴퓨터 조작이 사용자의 답을 기다리고 있어 실행하지 않았다. 그 대화에서 카드에 답하거나 작업을 중지한 뒤 다시 요청해 달라고 답한다.';
      return toolError('blocked', message, { rule: 'busy_other_conversation' });
    }
    if (access.mode() === 'off') return toolError('disabled', '컴퓨터 조작이 설정에서 꺼져 있다.');
    const family = familyOf(toolName);
    if (!isSwitchedOn(config, family)) {
      const message = `설정에서 ${switchLabels[family]}이(가) 꺼져 있어 실행하지 않았다. 다른 도구로 대신하지 말고, 사용자에게 설정에서 켤 수 있다고 안내한다.`;
      return toolError('disabled', message);
    }
    return platform ? undefined : UNSUPPORTED;
  }

  async #missingPermission(turn: Turn): Promise<ComputerToolResult | undefined> {
    let status = this.permissionStatus();
    let answer: string | undefined;
    if (status.osSupported && !(status.accessibility && status.screen)) {
      answer = await this.#askForPermissions(turn);
      status = this.permissionStatus();
    }
    if (!status.osSupported) {
      const message = '이 macOS 버전에서는 컴퓨터 조작을 쓸 수 없다(macOS 14 이상).';
      return toolError('os_permission_missing', message, { permission: 'os_version' });
    }
    if (status.accessibility && status.screen) return undefined;
    const message =
      answer === 'done'
        ? '사용자가 권한 안내에서 완료를 눌렀지만 OS 권한이 아직 꺼져 있다. 화면 기록은 켠 뒤 앱을 다시 시작해야 반영될 수 있다고 답한다.'
        : '컴퓨터 조작에 필요한 OS 권한(화면 기록·손쉬운 사용)이 꺼져 있다. 사용자에게 Torvan 설정에서 권한을 켜 달라고 답한다.';
    return toolError('os_permission_missing', message, {
      permission: status.accessibility ? 'screen' : 'accessibility',
    });
  }

  #askForPermissions(turn: Turn): Promise<string> {
    const { id: turnId, conversationId } = turn;
    turn.permissionAnswer ??= this.#cards.ask({ kind: 'permission', turnId, conversationId });
    return turn.permissionAnswer;
  }

  async #requestEnable({ id: turnId, conversationId }: Turn, input: Record<string, unknown>) {
    const { platform, access, config } = this.#options;
    if (!platform) return UNSUPPORTED;
    const mode = access.mode();
    if (mode !== 'off') return succeed({ mode, done: '컴퓨터 조작이 이미 켜져 있다.' });
    const reason = typeof input.reason === 'string' ? input.reason : '';
    const answer = await this.#cards.ask({ kind: 'enable', turnId, conversationId, reason });
    if (answer !== 'allow') {
      const message =
        '사용자가 컴퓨터 조작을 켜지 않았다. 앱을 조작하지 않았다고 답하고, Torvan 설정의 컴퓨터 조작 탭에서 켤 수 있다고 알려 준다.';
      return toolError('user_declined', message);
    }
    config.set('computerUse.mode', 'ask');
    return succeed({ mode: 'ask', done: '사용자가 컴퓨터 조작을 묻기 모드로 켰다.' });
  }

  async #run(turn: Turn, call: TurnCall, { toolName, input }: ComputerToolCall): Promise<ComputerToolResult> {
    await this.#options.access.normalizeAllowList();
    await this.#session.ready(call);
    if (toolName === 'computer_request_apps') {
      this.#session.endRecheck();
      return succeed(await this.#approvals.request(turn, call, input));
    }
    const approval = await this.#approvals.approveTarget(turn, call, { toolName, input });
    // The call that the user has agreed to may have ended while the question was open.
    call.signal.throwIfAborted();
    const answer = await this.#runner.run(call, toolName, input);
    if (!approval || !answer.ok) return answer;
    const { done, approvals = [] } = answer.result as { done?: string; approvals?: unknown[] };
    const granted = `${approval.app.name} 사용을 이번 요청에서 허락받았다. 다른 앱이 필요하면 computer_request_apps로 묻는다.`;
    return succeed({
      ...answer.result,
      done: [granted, done].filter(Boolean).join('\n'),
      approvals: [...approval.records, ...approvals],
    });
  }

  /** Asks in the panel and in the chat at the same time. The first answer counts. */
  async #ask(question: PanelQuestion): Promise<PanelAnswer> {
    const { state } = this.#session;
    // If the user has stopped the run at an earlier question, the following ones are denied.
    if (state.status !== 'running' && state.status !== 'paused') return 'deny';
    const turn = this.#turns.get(state.turnId);
    const card = turn && this.#cards.show({ ...confirmCardOf(question), ...ownerOf(turn) });
    try {
      return await this.#options.overlay.askOnPanel(question);
    } finally {
      card?.remove();
    }
  }

  #withConversation(state: ComputerRunState): PublishedRunState {
    const turn = 'turnId' in state ? this.#turns.get(state.turnId) : undefined;
    return turn ? { ...state, conversationId: turn.conversationId } : state;
  }
}

const PANEL_ANSWERS: Record<string, PanelAnswer> = {
  once: 'allow_once',
  always: 'allow_always',
  allow: 'allow',
};

const succeed = (result: Record<string, unknown>) => ({ ok: true as const, result });
const ownerOf = ({ id, conversationId }: Turn) => ({ turnId: id, conversationId });

function confirmCardOf(question: PanelQuestion) {
  const kind = 'confirm' as const;
  if (question.kind === 'ask_app') {
    const { app, reason } = question;
    return { kind, apps: [app], reason, confirm: { what: 'app' as const, label: app } };
  }
  if (question.kind === 'edit') return { kind, confirm: { what: 'edit' as const, label: question.file } };
  const what = question.key ? ('key' as const) : ('action' as const);
  return { kind, confirm: { what, label: question.label } };
}

function resultOf(error: unknown): ComputerToolResult {
  if (error instanceof ComputerToolError) return { ok: false, error: error.failure };
  if (error instanceof RunStoppedError) {
    const message = '사용자가 조작을 중지했다. 더 조작하지 말고 지금까지 한 일을 답한다.';
    return toolError('user_stopped', message);
  }
  if (error instanceof ResumeTimeoutError) {
    const message = '사용자가 직접 조작한 뒤 오래 이어서 하게 하지 않았다. 지금까지 한 일을 답한다.';
    return toolError('user_declined', message);
  }
  if (error instanceof HelperError && error.code === 'elevated_app') {
    const message = `${error.message} 관리자 권한 없이 다시 열거나 사용자가 직접 하도록 안내한다.`;
    return toolError('blocked', message, { rule: 'elevated_app' });
  }
  if (error instanceof HelperError && error.code === 'screen_unavailable') {
    return toolError('blocked', error.message, { rule: 'screen_unavailable' });
  }
  if (error instanceof HelperError && error.code === 'helper_missing') {
    return unexpectedError(error, { rule: 'helper_missing' });
  }
  return unexpectedError(error);
}
