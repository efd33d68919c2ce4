import { renderPage } from '#renderer/shared/bootstrap/render-page.tsx';
import { SignedInFrame } from '#renderer/shared/frame/signed-in-frame.tsx';

void renderPage(SignedInFrame);
