import { systemPanelIds } from '../access/blocked-apps.ts';
import type { DisplayArea } from '../displays.ts';
import type { CaptureResult, ComputerDriver } from '../driver/computer-driver.ts';
import { captureSize } from './capture-size.ts';

/** Takes a picture of the display that only shows windows of these applications. */
export async function captureApps(
  driver: Pick<ComputerDriver, 'capture'>,
  { id, bounds }: DisplayArea,
  apps: readonly { id: string }[],
  ocr: boolean,
): Promise<CaptureResult> {
  const include = [...new Set([...apps.map((app) => app.id), ...systemPanelIds])];
  return await driver.capture({ displayId: id, include, ...captureSize(bounds), ocr });
}
