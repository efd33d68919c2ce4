import { useEffect, useRef } from 'react';
import { useTranslation } from 'react-i18next';
import { toast } from 'sonner';
import { Button } from '#renderer/shared/components/controls/button.tsx';
import { AppError } from '#shared/errors/app-error.ts';
import { normalizeLanguage } from '#shared/i18n/language.ts';
import { areaLog } from '#shared/log/area-log.ts';
import { usePendingAction } from '../frame/use-pending-action.ts';
import { GoogleMarkIcon } from './google-mark-icon.tsx';

const log = areaLog('GoogleOAuthButton');

/** How long the button stays disabled while the browser opens. */
const BROWSER_START_MS = 5000;

/** Starts a sign-in in the browser. The main process reports how it ended. */
export function GoogleOAuthButton() {
  const { t, i18n } = useTranslation(['auth', 'errors']);
  const stopLoadingRef = useRef(() => {});

  const [start, isLoading] = usePendingAction(async () => {
    const language = normalizeLanguage(i18n.language);
    const result = await window.torvan.auth.startGoogleOAuth(language);
    if (!result.ok) {
      const error = new AppError({ code: ['Auth', 'GoogleOAuthStart'], message: result.error, language });
      log.error('OAuth 시작 실패:', error);
      toast.error(t('errors:googleOAuthFailed'));
      return;
    }
    await new Promise<void>((resolve) => {
      stopLoadingRef.current = resolve;
      setTimeout(resolve, BROWSER_START_MS);
    });
  });

  // The page shows the error, and the button can be pressed again.
  useEffect(() => window.torvan.auth.setListener('googleOAuthError', () => stopLoadingRef.current()), []);

  return (
    <Button wide loading={isLoading} onClick={start}>
      {!isLoading && <GoogleMarkIcon />}
      {isLoading ? t('googleOAuthLoading') : t('googleOAuth')}
    </Button>
  );
}
