import type { NextStep } from '#shared/ipc/namespaces/auth.ts';
import type { BuildSettings } from '#shared/settings/build-settings.ts';
import type { Admission } from '../../core/admission.ts';
import { componentLog } from '../../core/diagnostics/component-log.ts';
import type { DeepLinkEvents, DeepLinkService } from '../../core/links/deep-link-service.ts';
import type { WindowManager } from '../../core/windows/window-manager.ts';
import type { AuthService } from './auth-service.ts';
import type { AuthSession } from './auth-session.ts';
import { toErrorContext } from './error-context.ts';
import type { PendingGoogleSignIn } from './pending-google-sign-in.ts';

export interface AuthLinkHandlersOptions {
  admission: Admission;
  authService: Pick<AuthService, 'getAuthenticated' | 'saveTokensFromDeepLink'>;
  authSession: Pick<AuthSession, 'completeSignIn'>;
  pendingGoogleSignIn: Pick<PendingGoogleSignIn, 'check'>;
  settings: Pick<BuildSettings, 'googleSignInEnabled' | 'emailVerificationEnabled'>;
  deepLinkService: Pick<DeepLinkService, 'on' | 'focusApplication'>;
  windowManager: Pick<WindowManager, 'createWindow' | 'broadcastToWindows'>;
}

type Tokens = DeepLinkEvents['auth:google:success'][0];
type Refusal = DeepLinkEvents['auth:google:error'][0];

/** Handles links that complete a sign-in in the browser. Any web site can open such links. */
export class AuthLinkHandlers {
  readonly #log = componentLog('auth', 'auth-service');
  readonly #options: AuthLinkHandlersOptions;
  #signingIn = Promise.resolve();

  constructor(options: AuthLinkHandlersOptions) {
    this.#options = options;
  }

  /** Call it once, before the link service delivers links. */
  listen(): void {
    const { deepLinkService } = this.#options;
    deepLinkService.on('auth:google:success', (tokens) => this.handleGoogleOAuthSuccess(tokens));
    deepLinkService.on('auth:google:error', (error) => this.handleGoogleOAuthError(error));
    deepLinkService.on('auth:email:verify', () => this.handleEmailVerification());
  }

  /** Links are handled one by one, so that a link opened twice is not processed in parallel. */
  handleGoogleOAuthSuccess(tokens: Tokens): Promise<void> {
    const signingIn = this.#signingIn.then(() => this.#signIn(tokens));
    // The caller gets the error; the next link is handled anyway.
    this.#signingIn = signingIn.catch(() => {});
    return signingIn;
  }

  handleGoogleOAuthError({ code, state }: Refusal): void {
    if (this.#isAwaited('google_oauth_error_ignored', state)) this.#sendGoogleError(code);
  }

  async handleEmailVerification(): Promise<void> {
    const { admission, settings, deepLinkService, authService, authSession } = this.#options;
    if (!settings.emailVerificationEnabled) {
      this.#log.warn('email_verification_ignored', { reason: 'disabled' });
      return;
    }
    this.#log.info('email_verification_started');
    if (admission.isGranted) {
      deepLinkService.focusApplication();
      this.#log.info('email_verification_finished', { outcome: 'already_open' });
      return;
    }
    try {
      if (await authService.getAuthenticated()) {
        const step = await authSession.completeSignIn();
        const outcome = step.next === 'application' ? 'authenticated_open_app' : step.next;
        this.#log.info('email_verification_finished', { outcome });
        this.#showNextStep(step);
        return;
      }
      this.#log.info('email_verification_finished', { outcome: 'auth_required' });
    } catch (error) {
      this.#log.error('email_verification_failed', { error: toErrorContext(error) });
    }
    this.#showSignIn();
    this.#options.windowManager.broadcastToWindows((senders) => senders.auth.emailVerificationSuccess());
    this.#log.info('email_verification_success_sent');
  }

  async #signIn({ accessToken, refreshToken, state }: Tokens): Promise<void> {
    const { authService, authSession } = this.#options;
    if (!this.#isAwaited('google_oauth_ignored', state)) return;
    try {
      await authService.saveTokensFromDeepLink(accessToken, refreshToken);
      const step = await authSession.completeSignIn();
      if (step.next === 'application') this.#log.info('google_oauth_finished', { outcome: 'open_app' });
      this.#showNextStep(step);
    } catch (error) {
      this.#log.error('google_oauth_failed', { error: toErrorContext(error) });
      this.#sendGoogleError('AUTH_PROCESS_FAILED');
    }
  }

  /** Whether the link answers a sign-in that was started here. An expired one is reported to the user. */
  #isAwaited(ignored: string, state: string | null): boolean {
    const { settings, pendingGoogleSignIn } = this.#options;
    const awaited = settings.googleSignInEnabled ? pendingGoogleSignIn.check(state) : 'disabled';
    if (awaited === 'expired') this.#sendGoogleError('REQUEST_EXPIRED');
    else if (awaited !== 'awaited') this.#log.warn(ignored, { reason: awaited });
    return awaited === 'awaited';
  }

  #sendGoogleError(code: string): void {
    this.#log.error('google_oauth_error_received', { code });
    this.#showSignIn();
    this.#options.windowManager.broadcastToWindows((senders) => senders.auth.googleOAuthError(code));
  }

  /** Shows the next step of the sign-in to users who return from the browser. */
  #showNextStep({ next }: NextStep): void {
    if (next === 'application') return;
    this.#showSignIn();
    if (next !== 'survey') return;
    this.#log.info('google_oauth_survey_required');
    this.#options.windowManager.broadcastToWindows((senders) => senders.auth.surveyRequired());
  }

  #showSignIn(): void {
    this.#options.windowManager.createWindow('auth');
  }
}
