import type { Rectangle } from 'electron';
import type { DisplayArea } from '../../displays.ts';
import type { CaptureResult, ComputerDriver, HelperApp, HelperWindow } from '../../driver/computer-driver.ts';
import { boxArea, boxCenter, boxContains, intersectBoxes } from '../../format/boxes.ts';
import { formatElements } from '../../format/elements.ts';
import type { RefRegistry } from '../../format/ref-registry.ts';
import { formatOcrLines, isSparseTree } from '../../format/screen-text.ts';
import type { TurnCall } from '../../turn-call.ts';
import { captureApps } from '../capture-apps.ts';
import { listElements } from '../list-elements.ts';
import type { ScreenContext } from '../screen-context.ts';
import type { ComputerObservation, LookResult, Screenshot } from '../screen-executor.ts';
import type { TargetApp } from '../screen-memory.ts';
import { stepLabel } from '../step-label.ts';
import { noteSurroundings } from './surroundings.ts';

const LONGEST_VALUE = 6000;

/** Describes the application's windows to the agent, with a picture if it wants one. */
export async function lookAt(
  context: ScreenContext,
  driver: ComputerDriver,
  call: TurnCall,
  target: TargetApp,
  { image, refs }: { image: boolean; refs: RefRegistry },
): Promise<LookResult> {
  const { access, session, translate, memory } = context;
  const apps = await driver.runningApps();
  const windows = await driver.windows();
  const ownWindows = windows.filter(({ pid, layer }) => pid === target.pid && layer === 0);
  const [firstWindow] = ownWindows;
  const display = displayOfLargestWindow(context, ownWindows);
  const frame = display.bounds;
  const step = stepLabel(translate, image ? 'screenshot' : 'observe', target.name);
  session.begin(call, firstWindow ? boxCenter(firstWindow.box) : null, step, target.name);

  const granted = apps.filter((app) => access.isGranted(call.turnId, app));
  const { elements, cut } = await listElements(driver, target, { maxValue: LONGEST_VALUE, store: false });
  const needsText = isSparseTree(elements, firstWindow?.box ?? null);
  const capture = image || needsText ? await captureApps(driver, display, granted, needsText) : undefined;
  const ocr = formatOcrLines(linesIn(firstWindow, frame, capture), elements);

  const { items, shown, notes: excerpts } = formatElements(frame, refs.assign(target.pid, elements));
  // With a picture the agent gets no element numbers, so those of the look before stay valid.
  const pressable = image
    ? (memory.lookOf(call.turnId)?.elements ?? new Map())
    : new Map(shown.map((element) => [element.ref, { ...element, pid: target.pid }]));
  memory.keepLook({ turnId: call.turnId, frame, displayId: display.id, elements: pressable });

  const notes = await noteSurroundings(context, driver, { target, windows, apps, granted, frame });
  const text = [...notes, ...(ocr ? ['OS 문자 인식(요소 목록에 없는 글):', ocr] : [])].join('\n');
  const textNote = [...excerpts, ...(cut ? ['요소가 많아 일부만 나열했다'] : [])].join(' / ');
  const observation: ComputerObservation = {
    app: target.name,
    window_title: firstWindow?.title || null,
    elements: items,
    elements_total: items.length,
    ...(text && { text }),
    ...(textNote && { text_note: textNote }),
  };
  const shot = image && capture ? toScreenshot(capture, display, windows, granted) : null;
  return { observation, notes, ocr, shot };
}

function displayOfLargestWindow({ displays }: ScreenContext, windows: readonly HelperWindow[]): DisplayArea {
  const [largest] = windows.toSorted((one, other) => boxArea(other.box) - boxArea(one.box));
  return largest ? displays.matching(largest.box) : displays.primary();
}

function linesIn(window: HelperWindow | undefined, frame: Rectangle, capture: CaptureResult | undefined) {
  const lines = capture?.ocr ?? [];
  if (!window) return lines;
  return lines.filter(({ box }) => {
    const [x, y] = boxCenter(box);
    return boxContains(window.box, [frame.x + x * frame.width, frame.y + y * frame.height]);
  });
}

function toScreenshot(
  { png, width, height }: CaptureResult,
  { id, bounds }: DisplayArea,
  windows: readonly HelperWindow[],
  granted: readonly HelperApp[],
): Screenshot {
  const shown = windows.filter(
    ({ layer, box }) => layer === 0 && intersectBoxes(box, [bounds.x, bounds.y, bounds.width, bounds.height]),
  );
  return {
    image: { media_type: 'image/png', data: png.toString('base64') },
    width,
    height,
    display_id: id,
    windows: shown.flatMap((window) => {
      const app = granted.find(({ pid }) => pid === window.pid);
      return app ? [{ app: app.name, title: window.title }] : [];
    }),
  };
}
