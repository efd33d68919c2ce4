import { RangeProtectionCache, SheetRangeThemeModel } from '@univerjs/preset-sheets-core';
import type { Injector } from '@univerjs/presets';

/**
 * The kit's search asks for the protection and the theme of each cell, which takes most of its time. Workbooks that are
 * only read have neither. To be called once a workbook is there, with which the kit starts what is changed here.
 */
export function skipProtection(injector: Injector): void {
  injector.get(RangeProtectionCache).getCellInfo = () => undefined;
  injector.get(SheetRangeThemeModel).getCellStyle = () => undefined;
}
