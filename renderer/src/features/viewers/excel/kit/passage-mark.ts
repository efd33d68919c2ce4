/*
 * Draws the highlight of cited cells and the bookmark with their reference number, as two
 * extensions of the sheet renderer. Each keeps the cells given to its constructor, asks the
 * skeleton for their coordinates at every draw, and draws nothing on a sheet with another id.
 * Colours are given as names of tokens or of the kit, which PaperColours turns into real ones.
 */
import {
  SheetExtension,
  type SpreadsheetSkeleton,
  type UniverRenderingContext,
} from '@univerjs/preset-sheets-core';
import type { CellArea } from '../worker/snapshot.ts';

/** Cells that an answer cites, and the number of its reference. */
export interface CitedCells {
  sheetId: string;
  area: CellArea;
  /**
   * Without it, or with an empty text, no bookmark is drawn; the highlight doesn't depend on it.
   */
  number?: string;
}

/** Highlights the cited cells above their background and below their text. */
export class PassageMark extends SheetExtension {
  override uKey = 'torvan-passage-mark';
  override Z_INDEX = 30;
  override viewportCacheReusable = true;
  readonly #cells: CitedCells;

  constructor(cells: CitedCells) {
    super();
    this.#cells = cells;
  }

  override draw(context: UniverRenderingContext, _scale: unknown, skeleton: SpreadsheetSkeleton): void {
    const { sheetId, area } = this.#cells;
    if (skeleton.worksheet.getSheetId() !== sheetId) return;
    const first = skeleton.getCellWithCoordByIndex(area.startRow, area.startColumn, false);
    const last = skeleton.getCellWithCoordByIndex(area.endRow, area.endColumn, false);
    context.save();
    context.fillStyle = '--color-page-passage';
    context.fillRect(first.startX, first.startY, last.endX - first.startX, last.endY - first.startY);
    context.restore();
  }
}

const BOOKMARK = { left: 4, width: 16, height: 19, notch: 4 };
/** The kit shifts the margin by half a pixel, for its lines. */
const SHIFT = -0.5;

/** Draws the bookmark in place of the number of the first cited row. */
export class BookmarkMark extends SheetExtension {
  override uKey = 'torvan-bookmark-mark';
  override Z_INDEX = 20;
  readonly #cells: CitedCells;

  constructor(cells: CitedCells) {
    super();
    this.#cells = cells;
  }

  override draw(context: UniverRenderingContext, _scale: unknown, skeleton: SpreadsheetSkeleton): void {
    const { sheetId, area, number } = this.#cells;
    if (!number || skeleton.worksheet.getSheetId() !== sheetId) return;
    const { startY, endY } = skeleton.getCellWithCoordByIndex(area.startRow, area.startColumn, false);
    const width = skeleton.rowHeaderWidth;
    const middle = (startY + endY) / 2 + 1;
    context.save();
    context.translate(SHIFT, SHIFT);
    context.fillStyle = 'gray.50';
    // Paints over the kit's own row number, leaving a pixel free at the top and at the right: for
    // a row from 20 to 40 it fills 21 to 40.
    context.fillRect(0, startY + 1, width - 1, endY - startY - 1);
    context.textBaseline = 'middle';
    context.textAlign = 'right';
    context.fillStyle = '--color-text';
    context.fillText(String(area.startRow + 1), width - 6, middle);

    const { left, width: breadth, height, notch } = BOOKMARK;
    context.fillStyle = '--color-accent';
    context.beginPath();
    context.moveTo(left, startY);
    context.lineTo(left + breadth, startY);
    context.lineTo(left + breadth, startY + height);
    // The notch: for a row that starts at 20, the lower corners lie at 39 and this point between
    // them at 35.
    context.lineTo(left + breadth / 2, startY + height - notch);
    context.lineTo(left, startY + height);
    // Filling closes the outline by itself, so no line back to the start is needed.
    context.fill();
    context.textAlign = 'center';
    context.fillStyle = '--color-on-accent';
    // Set after the row number, which is thereby drawn in the font that the context already had.
    context.font = '600 11px "Pretendard Variable", sans-serif';
    context.fillText(number, left + breadth / 2, startY + (height - notch) / 2 + 1);
    context.restore();
  }
}
