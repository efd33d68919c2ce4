import { renderPage } from '#renderer/shared/bootstrap/render-page.tsx';
import { ComponentsPage } from './components-page.tsx';
import { publishStandInBridge } from './stand-in-bridge.ts';

publishStandInBridge();
void renderPage(ComponentsPage);
