/*
 * Loads a workbook, opens a view of it in the container and tells the component whether it is
 * loading, shown or failed. An effect runs `loadWorkbook` with an abort signal, and `show` swaps
 * the old view for the new one. The open view is held in a ref, so that a later load or the
 * cleanup can close it. After its waits the code checks the signal, so a load that has been
 * replaced doesn't change the state.
 */
import { type RefObject, useEffect, useEffectEvent, useRef, useState } from 'react';
import { AppError } from '#shared/errors/app-error.ts';
import { areaLog } from '#shared/log/area-log.ts';
import { openSheetView, type SheetView } from './kit/sheet-view.ts';
import { loadWorkbook, type WorkbookSource } from './load/load-workbook.ts';
import { serializeError } from './serialize-error.ts';
import type { WorkbookSnapshot } from './worker/snapshot.ts';

const log = areaLog('ExcelViewer');

/** Undefined while the workbook loads. */
interface ShownWorkbook {
  view?: SheetView;
  workbook?: WorkbookSnapshot;
  error?: Error;
}

/** Loads a workbook into the container, and again when its address changes. Query parameters are ignored. */
export function useWorkbook(source: WorkbookSource, container: RefObject<HTMLElement | null>) {
  const [shown, setShown] = useState<ShownWorkbook>({});
  const [attempt, setAttempt] = useState(0);
  const viewRef = useRef<SheetView>(undefined);

  const show = async (workbook: WorkbookSnapshot, signal: AbortSignal) => {
    if (!container.current) throw new AppError({ code: ['ExcelViewer', 'ContainerMissing'] });
    // Read before the old view is closed, so that a reload can return to the same sheet.
    const sheetName = activeSheetName(viewRef.current);
    close(viewRef);
    const view = await openSheetView(container.current, workbook);
    // The view isn't in the ref yet, so after an abort nothing else would dispose it.
    if (signal.aborted) {
      view[Symbol.dispose]();
      return;
    }
    // Set before the drawing is awaited, so the view can be closed even if it is never drawn.
    viewRef.current = view;
    // A hidden sheet is passed over, since activating it would reveal it.
    const sheet = view.control.getAllSheets().find(({ name, isHidden }) => name === sheetName && !isHidden);
    if (sheet) view.control.activateSheet(sheet);
    await view.whenDrawn;
    if (!signal.aborted) setShown({ view, workbook });
  };

  // Reads the latest `source` without depending on it: a new signature is used by the next load
  // but doesn't start one.
  const load = useEffectEvent((signal: AbortSignal) => {
    setShown({});
    loadWorkbook(source, (workbook) => show(workbook, signal), signal).catch((error: unknown) => {
      if (signal.aborted) return;
      log.error('로드 실패', serializeError(error));
      // A reload that failed early may have left the previous view open.
      close(viewRef);
      setShown({ error: error instanceof Error ? error : unknownError(error) });
    });
  });

  const { filePath, renderUrl } = source;
  // Only the signature in the query changes from time to time.
  const address = renderUrl.split('?')[0];
  // biome-ignore lint/correctness/useExhaustiveDependencies: these say when it is another workbook, or another try
  useEffect(() => {
    const loading = new AbortController();
    load(loading.signal);
    return () => loading.abort();
  }, [filePath, address, attempt]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: the next file does not start at this one's sheet
  useEffect(() => () => close(viewRef), [filePath]);

  // A changed count runs the effect again although the file and address are the same.
  const retry = () => setAttempt(attempt + 1);
  return { ...shown, retry };
}

function close(view: RefObject<SheetView | undefined>): void {
  view.current?.[Symbol.dispose]();
  view.current = undefined;
}

function activeSheetName(view: SheetView | undefined): string | undefined {
  const id = view?.control.getActiveSheetId();
  return view?.control.getAllSheets().find((sheet) => sheet.id === id)?.name;
}

function unknownError(value: unknown): AppError {
  return new AppError({ code: ['ExcelViewer', 'LoadFailed'], message: String(value) });
}
