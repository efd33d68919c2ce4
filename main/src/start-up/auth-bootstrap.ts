import { createOperationId } from '../core/diagnostics/log-ids.ts';
import { diagnosticsLogger } from '../core/diagnostics/logger.ts';
import type { WindowManager } from '../core/windows/window-manager.ts';
import type { AuthService } from '../features/auth/auth-service.ts';
import type { AuthSession } from '../features/auth/auth-session.ts';
import { summarizeStartupError } from './log/startup-error.ts';

export interface AuthBootstrapOptions {
  authService: Pick<AuthService, 'getAuthenticated' | 'userId'>;
  authSession: Pick<AuthSession, 'completeSignIn' | 'tryReauthWithTokenFromVault'>;
  windowManager: Pick<WindowManager, 'createWindow'>;
}

/** What found the application without windows. */
export type AuthBootstrapSource = 'startup' | 'restore' | 'activate';
type Outcome = 'authenticated_session' | 'token_reauth' | 'auth_window';

/**
 * Opens the first window: the application for whoever is signed in or can be signed in again from the
 * stored tokens, the sign-in window for everybody else. It fails only when the session can't be asked.
 */
export class AuthBootstrap {
  readonly #options: AuthBootstrapOptions;
  #running: Promise<void> | undefined;

  constructor(options: AuthBootstrapOptions) {
    this.#options = options;
  }

  /** While a run is under way no second one starts: it would open its own window beside the first. */
  run(source: AuthBootstrapSource): Promise<void> {
    this.#running ??= this.#open(source).finally(() => {
      this.#running = undefined;
    });
    return this.#running;
  }

  async #open(source: AuthBootstrapSource): Promise<void> {
    const log = new BootstrapLog();
    log.info('auth_bootstrap_started', { source, hasCachedUserId: this.#hasCachedUserId() });
    const outcome = await this.#openFirstWindow(source, log);
    log.info('auth_bootstrap_finished', { source, outcome });
  }

  async #openFirstWindow(source: AuthBootstrapSource, log: BootstrapLog): Promise<Outcome> {
    const { authSession, windowManager } = this.#options;
    if (await this.#checkSession(log)) {
      log.info('open_after_authenticated_session');
      await authSession.completeSignIn();
      return 'authenticated_session';
    }
    if (await this.#signInFromVault(log)) return 'token_reauth';
    windowManager.createWindow('auth');
    log.info('auth_window_opened', { source });
    return 'auth_window';
  }

  async #checkSession(log: BootstrapLog): Promise<boolean> {
    log.info('session_auth_check_started');
    try {
      const isAuthenticated = await this.#options.authService.getAuthenticated();
      log.info('session_auth_check_finished', { isAuthenticated, hasCachedUserId: this.#hasCachedUserId() });
      console.log('[MAIN_AUTH] 세션 인증 확인 결과', { isAuthenticated });
      return isAuthenticated;
    } catch (error) {
      log.failure('error', 'session_auth_check_failed', 'auth.session_check_failed', error);
      throw error;
    }
  }

  async #signInFromVault(log: BootstrapLog): Promise<boolean> {
    const { authSession } = this.#options;
    console.log('[MAIN_AUTH] 저장소 토큰 기반 재인증 시작');
    log.info('token_reauth_started');
    try {
      await authSession.tryReauthWithTokenFromVault();
      console.log('[MAIN_AUTH] 저장소 토큰 기반 자동 로그인 성공, 앱 화면 열기 명령 실행');
      log.info('token_reauth_finished', { hasCachedUserId: this.#hasCachedUserId() });
      await authSession.completeSignIn();
      return true;
    } catch (error) {
      log.failure('warn', 'token_reauth_failed', 'auth.token_reauth_failed', error);
      console.warn('[MAIN_AUTH] 저장소 토큰 기반 자동 로그인 실패, auth window 생성', error);
      return false;
    }
  }

  #hasCachedUserId(): boolean {
    return this.#options.authService.userId !== undefined;
  }
}

/** The events of one run, tied together by its id. */
class BootstrapLog {
  readonly #common = {
    channel: 'auth',
    module: 'main-auth',
    operationId: createOperationId('auth_bootstrap'),
  } as const;

  info(event: string, payload?: Record<string, unknown>): void {
    diagnosticsLogger.info({ ...this.#common, event, ...(payload && { payload }) });
  }

  failure(level: 'warn' | 'error', event: string, fingerprint: string, error: unknown): void {
    const payload = { error: summarizeStartupError(error) };
    diagnosticsLogger[level]({ ...this.#common, event, fingerprint, payload });
  }
}
