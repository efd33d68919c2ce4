import { renderPage } from '#renderer/shared/bootstrap/render-page.tsx';
import { AuthPage } from './auth-page.tsx';
import { ValidationLocaleLoader } from './validation-locale.ts';

void new ValidationLocaleLoader().init();
void renderPage(AuthPage);
