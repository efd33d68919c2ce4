import type { FUniver } from '@univerjs/presets';
import { isCommandKey } from '#renderer/shared/keyboard/keys.ts';
import { selectedValues } from './selected-cells.ts';

/** Copies the selected cells, as a table for spreadsheets and documents and as text for everything else. */
export function copySelectedCells(api: FUniver, container: HTMLElement): Disposable {
  const listening = new AbortController();
  const { signal } = listening;
  // The event is dispatched on the page, since the selected cells are no text in the DOM.
  document.addEventListener(
    'copy',
    (event) => {
      const isMeant = container.contains(document.activeElement) && getSelection()?.isCollapsed !== false;
      const cells = isMeant && selectedValues(api);
      if (!cells) return;
      event.preventDefault();
      event.stopImmediatePropagation();
      event.clipboardData?.setData('text/plain', textOf(cells));
      event.clipboardData?.setData('text/html', tableOf(cells));
    },
    { capture: true, signal },
  );
  container.addEventListener(
    'keydown',
    (event) => {
      if (!isCommandKey(event, 'KeyA')) return;
      event.preventDefault();
      event.stopImmediatePropagation();
      getSelection()?.removeAllRanges();
      api.getActiveWorkbook()?.getActiveSheet().getDataRange().activate();
    },
    { capture: true, signal },
  );
  return { [Symbol.dispose]: () => listening.abort() };
}

/** Tabs and line breaks between cells, as spreadsheets read it; a cell that holds such a sign stands in quotes. */
export function textOf(cells: readonly (readonly string[])[]): string {
  const isSingle = cells.length === 1 && cells[0]?.length === 1;
  const cellText = (cell: string) => (/[\t\n\r]/.test(cell) ? `"${cell.replaceAll('"', '""')}"` : cell);
  return cells.map((row) => row.map(isSingle ? String : cellText).join('\t')).join('\n');
}

export function tableOf(cells: readonly (readonly string[])[]): string {
  const table = document.createElement('table');
  for (const row of cells) {
    const line = table.insertRow();
    for (const cell of row) {
      const cellElement = line.insertCell();
      for (const [i, part] of cell.split('\n').entries()) {
        if (i > 0) cellElement.append(document.createElement('br'));
        cellElement.append(part);
      }
    }
  }
  return table.outerHTML;
}
