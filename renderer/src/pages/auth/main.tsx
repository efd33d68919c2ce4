import { ValidationLocaleLoader } from '#renderer/shared/account/validation-locale.ts';
import { renderPage } from '#renderer/shared/bootstrap/render-page.tsx';
import { AuthPage } from './auth-page.tsx';

void new ValidationLocaleLoader().init();
void renderPage(AuthPage);
