import { AppError, errorKeyOf } from '#shared/errors/app-error.ts';
import type { NextStep } from '#shared/ipc/namespaces/auth.ts';
import { areaLog } from '#shared/log/area-log.ts';
import { pause } from '../../core/async/pause.ts';
import { type ComponentLog, componentLog } from '../../core/diagnostics/component-log.ts';
import { createOperationId } from '../../core/diagnostics/log-ids.ts';
import type { WindowManager } from '../../core/windows/window-manager.ts';
import type { AuthService } from './auth-service.ts';
import type { AuthSession } from './auth-session.ts';

const lines = areaLog('MAIN_AUTH');

/**
 * Usually long enough; on slower networks the sign-in window opens and shows that the application is waiting.
 */
const PATIENCE_MS = 1000;

/** Errors that only mean that nobody is signed in. */
const NOT_SIGNED_IN_ERRORS = ['Auth:RefreshTokenMissing', 'AuthSession:ReauthUserMissing'];

export interface AuthBootstrapOptions {
  authService: Pick<AuthService, 'getAuthenticated' | 'tryReauthWithTokenFromVault' | 'userId'>;
  authSession: Pick<AuthSession, 'completeSignIn'>;
  windowManager: Pick<WindowManager, 'createWindow'>;
}

/** What triggered the opening of a first window. */
export type AuthBootstrapSource = 'startup' | 'restore' | 'activate';

/**
 * Opens the first window: the application if the user is signed in or can be re-authenticated with stored
 * tokens, otherwise the sign-in window. That one also opens when the service does not respond.
 */
export class AuthBootstrap {
  readonly #options: AuthBootstrapOptions;
  #running: Promise<void> | undefined;
  #resuming: Promise<NextStep> | undefined;
  #signedInBy: 'authenticated_session' | 'token_reauth' = 'authenticated_session';

  constructor(options: AuthBootstrapOptions) {
    this.#options = options;
  }

  /** Concurrent calls share one run, so that only one window opens. */
  run(source: AuthBootstrapSource): Promise<void> {
    this.#running ??= this.#openFirstWindow(source).finally(() => {
      this.#running = undefined;
    });
    return this.#running;
  }

  /** Start-up and the sign-in window share one request. */
  resumeSignIn(log = createLog()): Promise<NextStep> {
    this.#resuming ??= this.#resume(log).finally(() => {
      this.#resuming = undefined;
    });
    return this.#resuming;
  }

  async #openFirstWindow(source: AuthBootstrapSource): Promise<void> {
    const log = createLog();
    log.info('auth_bootstrap_started', { source, hasCachedUserId: this.#hasCachedUserId() });
    // The sign-in window repeats the request and shows the error.
    const resumed = this.resumeSignIn(log).catch(() => undefined);
    const step = await Promise.race([resumed, pause(PATIENCE_MS)]);
    if (step?.next !== 'application') {
      this.#options.windowManager.createWindow('auth');
      log.info('auth_window_opened', { source });
    }
    const outcome = step?.next === 'application' ? this.#signedInBy : 'auth_window';
    log.info('auth_bootstrap_finished', { source, outcome });
  }

  async #resume(log: ComponentLog): Promise<NextStep> {
    const { authSession } = this.#options;
    if (await this.#checkSession(log)) {
      log.info('open_after_authenticated_session');
      this.#signedInBy = 'authenticated_session';
      return authSession.completeSignIn();
    }
    if (!(await this.#signInFromVault(log))) return { next: 'login' };
    this.#signedInBy = 'token_reauth';
    return authSession.completeSignIn();
  }

  async #checkSession(log: ComponentLog): Promise<boolean> {
    const isAuthenticated = await log.step(
      'session_auth_check',
      () => this.#options.authService.getAuthenticated(),
      {
        outcome: (answer) => ({ isAuthenticated: answer, hasCachedUserId: this.#hasCachedUserId() }),
        fingerprint: 'auth.session_check_failed',
      },
    );
    lines.info('세션 인증 확인 결과', { isAuthenticated });
    return isAuthenticated;
  }

  async #signInFromVault(log: ComponentLog): Promise<boolean> {
    lines.info('저장소 토큰 기반 재인증 시작');
    try {
      await log.step('token_reauth', () => this.#options.authService.tryReauthWithTokenFromVault(), {
        outcome: () => ({ hasCachedUserId: this.#hasCachedUserId() }),
        failureLevel: 'warn',
      });
      lines.info('저장소 토큰 기반 자동 로그인 성공');
      return true;
    } catch (error) {
      lines.warn('저장소 토큰 기반 자동 로그인 실패', error);
      if (error instanceof AppError && NOT_SIGNED_IN_ERRORS.includes(errorKeyOf(error))) return false;
      throw error;
    }
  }

  #hasCachedUserId(): boolean {
    return this.#options.authService.userId !== undefined;
  }
}

/** All events of a run share an operation id. */
function createLog(): ComponentLog {
  const operationId = createOperationId('auth_bootstrap');
  return componentLog('auth', 'main-auth', { operationId, fingerprintPrefix: 'auth' });
}
