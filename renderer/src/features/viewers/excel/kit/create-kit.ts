/*
 * Assembles a Univer instance for looking at workbooks in a given container, with its toolbar,
 * context menu, formula bar and fill handle switched off. Three presets go into it: the core one
 * after its formula plugins are filtered out, find and replace, and a small one that carries the
 * colour plugin. One PaperColours object is handed to that plugin and also returned, so the caller
 * clears the same cache that the canvas colour service reads.
 */
import '@univerjs/preset-sheets-core/lib/index.css';
import '@univerjs/preset-sheets-find-replace/lib/index.css';
import './kit.css';
import {
  UniverSheetsCorePreset,
  UniverSheetsFormulaPlugin,
  UniverSheetsFormulaUIPlugin,
} from '@univerjs/preset-sheets-core';
import sheetsEn from '@univerjs/preset-sheets-core/locales/en-US';
import sheetsKo from '@univerjs/preset-sheets-core/locales/ko-KR';
import { UniverSheetsFindReplacePreset } from '@univerjs/preset-sheets-find-replace';
import findEn from '@univerjs/preset-sheets-find-replace/locales/en-US';
import findKo from '@univerjs/preset-sheets-find-replace/locales/ko-KR';
import {
  createUniver,
  defaultTheme,
  type IPreset,
  LocaleType,
  mergeLocales,
  type Theme,
} from '@univerjs/presets';
import i18next from 'i18next';
import { PaperColours, PaperColoursPlugin, readToken } from './paper-colours.ts';

/** Creates the spreadsheet kit without its editing functions. */
export function createKit(container: HTMLElement) {
  const colours = new PaperColours();
  const kit = createUniver({
    locale: i18next.language === 'ko' ? LocaleType.KO_KR : LocaleType.EN_US,
    locales: {
      [LocaleType.EN_US]: mergeLocales(sheetsEn, findEn),
      [LocaleType.KO_KR]: mergeLocales(sheetsKo, findKo),
    },
    theme: kitTheme(),
    presets: [
      withoutFormulas({
        container,
        header: false,
        toolbar: false,
        contextMenu: false,
        formulaBar: false,
        footer: false,
        disableAutoFocus: true,
        disableTextFormatAlert: true,
        disableTextFormatMark: true,
        sheets: {
          enableFillHandle: false,
          selectionAnimation: false,
          disableForceStringAlert: true,
          disableForceStringMark: true,
          protectedRangeShadow: false,
        },
      }),
      UniverSheetsFindReplacePreset(),
      { plugins: [[PaperColoursPlugin, { colours }]] },
    ],
  });
  return { ...kit, colours };
}

/** Turns off formulas: cells contain only results, and searching them for formulas takes long. */
function withoutFormulas(config: Parameters<typeof UniverSheetsCorePreset>[0]): IPreset {
  const formulas: unknown[] = [UniverSheetsFormulaPlugin, UniverSheetsFormulaUIPlugin];
  const { plugins } = UniverSheetsCorePreset(config);
  // A preset lists a plugin either bare or as a pair of plugin and options. Wrapping the entry and
  // flattening it once makes the class the first item in both cases: P gives [P], and [P, options]
  // gives [P, options].
  return { plugins: plugins.filter((plugin) => !formulas.includes([plugin].flat()[0])) };
}

/** The selection in the accent, and what is found, too: yellow is for cited passages. */
export function kitTheme(): Theme {
  // The tokens are read at the time of the call and stored as plain colours, so after a change of
  // theme this has to be called again.
  const accent = readToken('--color-accent');
  return {
    ...defaultTheme,
    primary: { ...defaultTheme.primary, 600: accent },
    // Of the handles that freeze rows and columns.
    gray: { ...defaultTheme.gray, 300: readToken('--color-control-border') },
    yellow: { ...defaultTheme.yellow, 400: accent },
  };
}
