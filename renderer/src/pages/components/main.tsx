import { renderPage } from '#renderer/shared/bootstrap/render-page.tsx';
import { ComponentsPage } from './components-page.tsx';
import { publishStandInBridge } from './stand-in-bridge.ts';
import { ViewersPage } from './viewers-page.tsx';

publishStandInBridge();
void renderPage(new URLSearchParams(location.search).has('viewers') ? ViewersPage : ComponentsPage);
