import { pause } from '../../../core/async/pause.ts';
import { BrowserToolError } from '../tool-error.ts';
import { callApart, callAsUser } from './element-calls.ts';
import { IS_REACHED_AT, WATCH_PRESS } from './page-functions.ts';
import type { FramePlace, PageElement, PageSession } from './page-session.ts';
import type { ToolCall } from './tool-call.ts';

/** Less than the visible height, so that a part stays in view for orientation. */
const SCROLLED_SHARE = 0.9;
/** In square pixels. Pages that draw their own checkboxes often shrink the real ones to a pixel. */
const TOO_SMALL_TO_HIT = 4;
const MEASURED_EVERY_MS = 50;
const MOST_MEASUREMENTS = 20;

/** No element is there. */
const OUTSIDE = { x: -1, y: -1 };

interface Point {
  x: number;
  y: number;
}

export async function click({ page, signal }: ToolCall, element: PageElement): Promise<void> {
  const point = await pointOn(element, signal);
  if (point) await page.send('Input.dispatchMouseEvent', { type: 'mouseMoved', ...point });
  // Only now, since the page may react to the pointer by putting another element there.
  if (!point || (await isCovered(element, point))) {
    await pressByScript(element);
    return;
  }
  const params = { ...point, button: 'left', clickCount: 1 } as const;
  const readPress = await callApart(element, WATCH_PRESS);
  await page.send('Input.dispatchMouseEvent', { type: 'mousePressed', ...params });
  // The press may have led to another page.
  const press = (await readPress().catch(() => undefined)) as { hasArrived: boolean } | undefined;
  if (press?.hasArrived !== false) {
    await page.send('Input.dispatchMouseEvent', { type: 'mouseReleased', ...params });
    return;
  }
  // Something else has come under the pointer at the last moment. Released elsewhere, it is not clicked.
  await page.send('Input.dispatchMouseEvent', { type: 'mouseMoved', ...params, ...OUTSIDE });
  await page.send('Input.dispatchMouseEvent', { type: 'mouseReleased', ...params, ...OUTSIDE });
  await pressByScript(element);
}

/** Clicks by script, which also works for hidden and covered elements. */
export async function pressByScript(element: PageElement): Promise<void> {
  await callAsUser(element, 'function () { this.click(); }');
}

export async function scroll({ page }: ToolCall, direction: unknown, pages: number): Promise<void> {
  const { cssVisualViewport } = await page.send('Page.getLayoutMetrics');
  const { clientWidth, clientHeight } = cssVisualViewport;
  const distance = Math.round(clientHeight * SCROLLED_SHARE * pages);
  await page.send('Input.dispatchMouseEvent', {
    type: 'mouseWheel',
    x: clientWidth / 2,
    y: clientHeight / 2,
    deltaX: 0,
    deltaY: direction === 'up' ? -distance : distance,
  });
}

/** Scrolls the element into view and returns its middle; undefined if it has no area. */
async function pointOn(element: PageElement, signal: AbortSignal): Promise<Point | undefined> {
  try {
    await element.session.send('DOM.scrollIntoViewIfNeeded', { backendNodeId: element.backendNodeId });
    let point = await measure(element);
    // Waits until the position is stable: scrolling may be animated, and frames in other processes lag behind.
    for (let tries = 0; point && tries < MOST_MEASUREMENTS; tries += 1) {
      await pause(MEASURED_EVERY_MS, signal);
      const next = await measure(element);
      if (next?.x === point.x && next.y === point.y) break;
      point = next;
    }
    return point;
  } catch {
    throw new BrowserToolError('stale_ref');
  }
}

/** Whether a click at this point would hit another element, such as a dialog of the page. */
async function isCovered({ session, backendNodeId }: PageElement, point: Point): Promise<boolean> {
  const { x, y } = await cornerOf(session);
  const { cssLayoutViewport } = await session.send('Page.getLayoutMetrics');
  try {
    const hit = await session.send('DOM.getNodeForLocation', {
      x: Math.round(point.x - x + cssLayoutViewport.pageX),
      y: Math.round(point.y - y + cssLayoutViewport.pageY),
    });
    const [own, found] = await Promise.all(
      [backendNodeId, hit.backendNodeId].map((id) => session.send('DOM.resolveNode', { backendNodeId: id })),
    );
    const { result } = await session.send('Runtime.callFunctionOn', {
      objectId: own?.object.objectId,
      functionDeclaration: IS_REACHED_AT,
      arguments: [{ objectId: found?.object.objectId }],
      returnByValue: true,
    });
    if (result.value !== true) return true;
  } catch {
    // No element is there, or one of another document.
    return true;
  }
  return session.place !== undefined && isCovered(await ownerOf(session.place), point);
}

async function measure({ session, backendNodeId }: PageElement): Promise<Point | undefined> {
  // A link across several lines consists of several areas. Their common centre may be outside of the link.
  const { quads } = await session.send('DOM.getContentQuads', { backendNodeId });
  const quad = quads.find((each) => areaOf(each) > TOO_SMALL_TO_HIT);
  if (!quad) return undefined;
  const { x, y } = await cornerOf(session);
  return { x: x + middle(quad, 0), y: y + middle(quad, 1) };
}

/** The top left corner of the session's frame within the page. */
async function cornerOf({ place }: PageSession): Promise<Point> {
  if (!place) return { x: 0, y: 0 };
  const { session, backendNodeId } = await ownerOf(place);
  const { model } = await session.send('DOM.getBoxModel', { backendNodeId });
  const [left = 0, top = 0] = model.content;
  const { x, y } = await cornerOf(session);
  return { x: x + left, y: y + top };
}

/** The element that shows the frame. */
async function ownerOf({ parent, frameId }: FramePlace): Promise<PageElement> {
  const { backendNodeId } = await parent.send('DOM.getFrameOwner', { frameId });
  return { session: parent, backendNodeId };
}

/** The mean x (axis 0) or y (axis 1) of the corners, which are listed as x1, y1, x2, y2 and so on. */
function middle(quad: readonly number[], axis: 0 | 1): number {
  const positions = quad.filter((_, index) => index % 2 === axis);
  return positions.reduce((sum, position) => sum + position, 0) / positions.length;
}

function areaOf([x1 = 0, y1 = 0, x2 = 0, y2 = 0, x3 = 0, y3 = 0]: readonly number[]): number {
  return Math.hypot(x2 - x1, y2 - y1) * Math.hypot(x3 - x2, y3 - y2);
}
