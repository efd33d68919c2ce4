import { useSetAtom } from 'jotai';
import { useEffect, useEffectEvent, useRef } from 'react';
import { useTranslation } from 'react-i18next';
import { toast } from 'sonner';
import { Button } from '#renderer/shared/components/controls/button.tsx';
import { AppError } from '#shared/errors/app-error.ts';
import { normalizeLanguage } from '#shared/i18n/language.ts';
import { authPageAtoms } from '../auth-atoms.ts';
import { usePendingAction } from '../frame/use-pending-action.ts';
import { GoogleMarkIcon } from './google-mark-icon.tsx';

/** How long the browser may take to come to the front. Then the sign-in can be started again. */
const BROWSER_START_MS = 5000;

/** Starts a sign-in that goes on in the browser; what is left to do here, the application tells by events. */
export function GoogleOAuthButton() {
  const { t, i18n } = useTranslation(['auth', 'errors']);
  const setPage = useSetAtom(authPageAtoms.pageAtom);
  const stopLoadingRef = useRef(() => {});

  const [start, isLoading] = usePendingAction(async () => {
    const language = normalizeLanguage(i18n.language);
    const result = await window.torvan.auth.startGoogleOAuth(language);
    if (!result.ok) {
      const error = new AppError({ code: ['Auth', 'GoogleOAuthStart'], message: result.error, language });
      console.error('[GoogleOAuthButton] OAuth 시작 실패:', error);
      toast.error(t('errors:googleOAuthFailed'));
      return;
    }
    await new Promise<void>((resolve) => {
      stopLoadingRef.current = resolve;
      setTimeout(resolve, BROWSER_START_MS);
    });
  });

  const handleError = useEffectEvent((code: string) => {
    console.error('[GoogleOAuthButton] OAuth 에러:', code);
    toast.error(t('errors:googleOAuthFailed'));
    stopLoadingRef.current();
  });
  const handleSurveyRequired = useEffectEvent(() => {
    console.log('[GoogleOAuthButton] surveyRequired event received');
    setPage('survey');
  });
  useEffect(() => {
    const { auth } = window.torvan;
    const removers = [
      auth.setListener('googleOAuthError', (code) => handleError(code)),
      auth.setListener('surveyRequired', () => handleSurveyRequired()),
    ];
    return () => {
      for (const remove of removers) remove();
    };
  }, []);

  return (
    <Button wide loading={isLoading} onClick={start}>
      {!isLoading && <GoogleMarkIcon />}
      {isLoading ? t('googleOAuthLoading') : t('googleOAuth')}
    </Button>
  );
}
