import { renderPage } from '#renderer/shared/bootstrap/render-page.tsx';
import { buildSettings } from '#renderer/shared/config/build-settings.ts';
import { SignedInFrame } from '#renderer/shared/frame/signed-in-frame.tsx';
import { CodePage } from './code-page.tsx';

void renderPage(() => (buildSettings.codeEnabled ? <CodePage /> : <SignedInFrame />));
