/*
 * Draws a workbook snapshot into a container and returns the handle with which a page marks,
 * selects and observes cells. `openSheetView` registers what has to be ended on one stack, which
 * cleans up by itself if opening fails and passes to the returned view if it succeeds. Whoever
 * receives the view must therefore dispose it. Commands that don't count as reading are stopped
 * before they run, and the find keys open the kit's own dialog.
 */
import { IDialogService } from '@univerjs/preset-sheets-core';
import {
  FindScope,
  IFindReplaceService,
  OpenFindDialogOperation,
  SheetsFindReplaceController,
} from '@univerjs/preset-sheets-find-replace';
import { ICommandService, IUniverInstanceService, LifecycleStages } from '@univerjs/presets';
import { listenToFindKeys } from '../../find-keys.ts';
import type { CellArea, WorkbookSnapshot } from '../worker/snapshot.ts';
import { copySelectedCells } from './copy-cells.ts';
import { createKit, kitTheme } from './create-kit.ts';
import { FIND_DIALOG_CLASS, pinFindDialogToViewer } from './find-dialog.ts';
import { moveSelection } from './move-selection.ts';
import { BookmarkMark, type CitedCells, PassageMark } from './passage-mark.ts';
import { isReadingCommand, keepFromEditing, ReadonlyModeBlock } from './read-only.ts';
import { revealCells, selectCells } from './reveal-cells.ts';
import { createSheetControl, type SheetControl } from './sheet-control.ts';
import { skipProtection } from './skip-protection.ts';

/** A read-only workbook in an element. A page can have several. */
export interface SheetView extends Disposable {
  readonly control: SheetControl;
  readonly whenDrawn: Promise<void>;
  /** Marks the cells permanently and scrolls to them. */
  showCells(cells: CitedCells | undefined): void;
  /** Calls with each change of the active sheet. */
  onSheetChange(listener: () => void): Disposable;
  /** Selects cells of the active sheet, as far as it has them, and brings them into view. */
  selectCells(area: CellArea): void;
  /** Calls when the user has selected other cells. */
  onSelectionChange(listener: () => void): Disposable;
}

export async function openSheetView(container: HTMLElement, snapshot: WorkbookSnapshot): Promise<SheetView> {
  // Disposes in reverse order whatever was registered before a step threw. So the kit ends first
  // and its host element is removed last.
  using preparing = new DisposableStack();
  const host = preparing.adopt(document.createElement('div'), (element) => element.remove());
  // Whatever the container held before, such as an earlier view, is taken out here.
  container.replaceChildren(host);
  // Registered before the listeners of the kit.
  preparing.defer(listenToFindKeys(container, openFindDialog, `.${FIND_DIALOG_CLASS}`));
  preparing.use(keepFromEditing(host));
  const { univer, univerAPI: api, colours } = createKit(host);
  preparing.defer(() => univer.dispose());
  const injector = univer.__getInjector();

  // Both steps take long, so the page may handle events in between.
  await new Promise((resolve) => setTimeout(resolve));
  const workbook = api.createWorkbook(withRoomForRowNumbers(snapshot));
  skipProtection(injector);
  const commands = injector.get(ICommandService);
  // Throwing in this hook keeps the command from running. It is added after the workbook exists,
  // so creating the workbook isn't subject to it.
  commands.beforeCommandExecuted(({ id }) => {
    if (!isReadingCommand(id)) throw new ReadonlyModeBlock(id);
  });
  const findDialog = preparing.use(pinFindDialogToViewer(container, injector.get(IDialogService)));
  preparing.use(
    onThemeChange(() => {
      colours.forget();
      api.setTheme(kitTheme());
    }),
  );

  // The grid's label is the name of the active sheet, so it has to be renewed with each change.
  api.addEvent(api.Event.ActiveSheetChanged, introduceGrid);
  host.addEventListener('keydown', (event) => moveSelection(api, event));
  preparing.use(copySelectedCells(api, host));

  // Kept apart from the other resources because each `showCells` replaces it. The deferred
  // function reads the variable when it runs, and so ends the latest marks, not these first ones.
  let marks = new DisposableStack();
  preparing.defer(() => marks.dispose());
  // True while `selectCells` works, so that listeners hear of the user's selections and not of the
  // page's own.
  let isSelecting = false;
  // Empties `preparing`, so leaving this function no longer ends anything. From here on the view
  // owns it all.
  const cleanUp = preparing.move();
  return {
    control: createSheetControl(api),
    whenDrawn: new Promise((resolve) => {
      // Runs with each change of stage and once right away, since the grid may be rendered before
      // the listener is added. Resolving again has no effect.
      const check = () => {
        if (api.getCurrentLifecycleStage() < LifecycleStages.Rendered) return;
        introduceGrid();
        resolve();
      };
      api.addEvent(api.Event.LifeCycleChanged, check);
      check();
    }),
    showCells(cells) {
      // The old marks go first in any case, so calling with undefined just clears them.
      marks.dispose();
      marks = new DisposableStack();
      if (!cells) return;
      const unitId = workbook.getId();
      const inCells = api.registerSheetMainExtension(unitId, new PassageMark(cells));
      const inMargin = api.registerSheetRowHeaderExtension(unitId, new BookmarkMark(cells));
      marks.defer(() => inCells.dispose());
      marks.defer(() => inMargin.dispose());
      revealCells(api, cells, container);
    },
    onSheetChange: (listener) => listen('ActiveSheetChanged', listener),
    selectCells(area) {
      isSelecting = true;
      try {
        selectCells(api, area, container);
      } finally {
        // Reset even after an error, or the user's later selections would stay unreported.
        isSelecting = false;
      }
    },
    onSelectionChange(listener) {
      const tell = () => !isSelecting && listener();
      const listening = new DisposableStack();
      // By the mouse, and by the keyboard.
      listening.use(listen('SelectionMoveEnd', tell));
      listening.use(listen('SelectionChanged', tell));
      return listening;
    },
    [Symbol.dispose]: () => cleanUp.dispose(),
  };

  function listen(
    event: 'ActiveSheetChanged' | 'SelectionMoveEnd' | 'SelectionChanged',
    listener: () => void,
  ): Disposable {
    // The kit's object has a plain `dispose`, while a `DisposableStack` takes only what has
    // `Symbol.dispose`.
    const listening = api.addEvent(api.Event[event], listener);
    return { [Symbol.dispose]: () => listening.dispose() };
  }

  function introduceGrid(): void {
    // Finds nothing until the kit has made its canvas. The attribute stays when its value is set
    // to 0, so later calls still find the element.
    const grid = host.querySelector<HTMLElement>('canvas[tabindex]');
    if (!grid) return;
    // The kit gives it a positive tabindex, which would put it first on the page.
    grid.tabIndex = 0;
    grid.role = 'img';
    grid.ariaLabel = workbook.getActiveSheet().getSheetName();
  }

  function openFindDialog(): void {
    // Started here, since the kit would wait for seconds.
    injector.get(SheetsFindReplaceController);
    injector.get(IUniverInstanceService).focusUnit(workbook.getId());
    void api.executeCommand(OpenFindDialogOperation.id).then(() => {
      // The scope and the focus have to wait until the operation has opened the dialog. The search
      // then covers the whole workbook, not one sheet.
      injector.get(IFindReplaceService).changeFindScope(FindScope.UNIT);
      findDialog.focusField();
    });
  }
}

/** The margin holds the longest row number beside a bookmark. */
function withRoomForRowNumbers(snapshot: WorkbookSnapshot): WorkbookSnapshot {
  const sheets = Object.entries(snapshot.sheets).map(([id, sheet]) => {
    // Eight pixels for each digit beside a fixed 28: 100 rows have three digits and get 28 + 24 =
    // 52.
    const width = 28 + 8 * String(sheet.rowCount).length;
    return [id, { ...sheet, rowHeader: { width } }];
  });
  // A copy, so the caller's snapshot keeps its sheets as they were.
  return { ...snapshot, sheets: Object.fromEntries(sheets) };
}

function onThemeChange(listener: () => void): Disposable {
  const observer = new MutationObserver(listener);
  // With this filter only the root element's class is watched, and other attributes don't cause a
  // new theme.
  observer.observe(document.documentElement, { attributeFilter: ['class'] });
  return { [Symbol.dispose]: () => observer.disconnect() };
}
