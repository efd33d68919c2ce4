import type { BrowserWindow } from 'electron';
import type { IpcSenders } from '#shared/ipc/types.ts';
import type { BuildSettings } from '#shared/settings/build-settings.ts';
import type { DeepLinkService } from '../../core/links/deep-link-service.ts';
import { focusWindow } from '../../core/windows/focus-window.ts';
import type { AuthService } from './auth-service.ts';
import type { AuthSession } from './auth-session.ts';
import { authLog, toErrorContext } from './log.ts';
import type { PendingGoogleSignIn } from './pending-google-sign-in.ts';
import type { SurveyApi } from './survey-api.ts';

const applicationWindowTypes = ['workspace', 'code', 'project-launcher'] as const;

export interface AuthLinkHandlersOptions {
  authService: Pick<AuthService, 'getAuthenticated' | 'saveTokensFromDeepLink'>;
  authSession: Pick<AuthSession, 'completeSignIn'>;
  surveyApi: Pick<SurveyApi, 'getSurveys'>;
  pendingGoogleSignIn: PendingGoogleSignIn;
  settings: Pick<BuildSettings, 'googleSignInEnabled' | 'emailVerificationEnabled' | 'surveyEnabled'>;
  windowManager: {
    getAllWindows(type: (typeof applicationWindowTypes)[number]): BrowserWindow[];
    broadcastToWindows(send: (senders: IpcSenders) => void): void;
  };
}

/** Answers the links that end a sign-in in the browser. Anybody can make such a link. */
export class AuthLinkHandlers {
  readonly #log = authLog('auth-service');
  readonly #options: AuthLinkHandlersOptions;

  constructor(options: AuthLinkHandlersOptions) {
    this.#options = options;
  }

  /** Call it once, before the link service starts to deliver. */
  listen(deepLinkService: Pick<DeepLinkService, 'on'>): void {
    deepLinkService.on('auth:google:success', (tokens) => this.handleGoogleOAuthSuccess(tokens));
    deepLinkService.on('auth:google:error', (error) => this.handleGoogleOAuthError(error));
    deepLinkService.on('auth:email:verify', () => this.handleEmailVerification());
  }

  async handleGoogleOAuthSuccess(tokens: { accessToken: string; refreshToken: string }): Promise<void> {
    const { settings, pendingGoogleSignIn } = this.#options;
    if (!settings.googleSignInEnabled) {
      this.#log.warn('google_oauth_ignored', { reason: 'disabled' });
      return;
    }
    const state = pendingGoogleSignIn.take();
    if (state === 'none') {
      this.#log.warn('google_oauth_ignored', { reason: 'not_requested' });
      return;
    }
    if (state === 'expired') {
      this.handleGoogleOAuthError({ code: 'REQUEST_EXPIRED' });
      return;
    }
    try {
      await this.#finishGoogleSignIn(tokens);
    } catch (error) {
      this.#log.error('google_oauth_failed', { error: toErrorContext(error) });
      // The browser offers the same link again.
      pendingGoogleSignIn.begin();
      this.handleGoogleOAuthError({ code: 'AUTH_PROCESS_FAILED' });
    }
  }

  handleGoogleOAuthError({ code }: { code: string }): void {
    const { settings, windowManager } = this.#options;
    if (!settings.googleSignInEnabled) {
      this.#log.warn('google_oauth_error_ignored', { reason: 'disabled', code });
      return;
    }
    this.#log.error('google_oauth_error_received', { code });
    windowManager.broadcastToWindows((senders) => senders.auth.googleOAuthError(code));
  }

  async handleEmailVerification(): Promise<void> {
    const { settings, authService, authSession } = this.#options;
    if (!settings.emailVerificationEnabled) {
      this.#log.warn('email_verification_ignored', { reason: 'disabled' });
      return;
    }
    this.#log.info('email_verification_started');
    // Opening the application closes all other windows, with whatever is unsaved in them.
    const openWindow = this.#findApplicationWindow();
    if (openWindow) {
      focusWindow(openWindow);
      this.#log.info('email_verification_finished', { outcome: 'already_open' });
      return;
    }
    try {
      if (await authService.getAuthenticated()) {
        await authSession.completeSignIn();
        this.#log.info('email_verification_finished', { outcome: 'authenticated_open_app' });
        return;
      }
      this.#log.info('email_verification_finished', { outcome: 'auth_required' });
    } catch (error) {
      this.#log.error('email_verification_failed', { error: toErrorContext(error) });
    }
    this.#sendEmailVerificationSuccess();
  }

  async #finishGoogleSignIn({ accessToken, refreshToken }: { accessToken: string; refreshToken: string }) {
    const { authService, authSession, windowManager } = this.#options;
    await authService.saveTokensFromDeepLink(accessToken, refreshToken);
    if (!(await this.#checkSurveyCompleted())) {
      this.#log.info('google_oauth_survey_required');
      windowManager.broadcastToWindows((senders) => senders.auth.surveyRequired());
      return;
    }
    await authSession.completeSignIn();
    this.#log.info('google_oauth_finished', { outcome: 'open_app' });
  }

  async #checkSurveyCompleted(): Promise<boolean> {
    if (!this.#options.settings.surveyEnabled) return true;
    try {
      const { total_count } = await this.#options.surveyApi.getSurveys();
      return total_count >= 1;
    } catch (error) {
      console.warn('[AUTH] 설문조사 조회 실패, 스킵', error);
      return true;
    }
  }

  #sendEmailVerificationSuccess(): void {
    this.#options.windowManager.broadcastToWindows((senders) => senders.auth.emailVerificationSuccess());
    this.#log.info('email_verification_success_sent');
  }

  #findApplicationWindow(): BrowserWindow | undefined {
    return applicationWindowTypes.flatMap((type) => this.#options.windowManager.getAllWindows(type))[0];
  }
}
