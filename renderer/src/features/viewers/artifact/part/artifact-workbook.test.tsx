// @vitest-environment jsdom
import { fireEvent, render, screen } from '@testing-library/react';
import type { RefObject } from 'react';
import { expect, test, vi } from 'vitest';
import { composers } from '#renderer/features/composer/composer.ts';
import { pageStore } from '#renderer/shared/page-store.ts';
import { openTestPage } from '#renderer/shared/testing/open-test-page.ts';
import type { CellRange } from '#shared/service-api/cell-range.ts';
import type { SheetControl } from '../../excel/kit/sheet-control.ts';
import { ArtifactWorkbook } from './artifact-workbook.tsx';

/**
 * Written as an address, this is A2:B3.
 */
const selected = { sheet_name: 'Parts', row_start: 2, row_end: 3, column_start: 1, column_end: 2 };
/**
 * Has just the three methods that readCells in the workbook calls.
 */
const control: Partial<SheetControl> = {
  getSelectedRange: () => selected,
  getSelectedValues: () => [
    ['F-200', '49'],
    ['F-351', '62'],
  ],
  // With two sheets, the sheet's name becomes part of the label.
  getAllSheets: () => ['Parts', 'Models'].map((name, order) => ({ id: name, name, order })),
};

interface GridProps {
  ref: RefObject<Partial<SheetControl>>;
  onSelect(range: CellRange): void;
}
// Replaces the grid with a button that reports the selection when clicked. The ref is filled
// during rendering, so the cells can be read as soon as the workbook is on the page.
vi.mock('../../excel/excel-viewer.tsx', () => ({
  ExcelViewer({ ref, onSelect }: GridProps) {
    ref.current = control;
    return (
      <button type="button" onClick={() => onSelect(selected)}>
        grid
      </button>
    );
  },
}));

test('cells that are selected in one of several sheets are attached with its name', async () => {
  await openTestPage('en');
  const file = { conversationId: '3', artifactId: '7', filename: 'prices.xlsx' };
  render(<ArtifactWorkbook file={file} filePath="prices.xlsx" renderUrl="blob:1" />);
  const attach = () => {
    fireEvent.click(screen.getByRole('button', { name: 'Attach to chat' }));
    return pageStore.get(composers.chatWindow.fileContextAtom);
  };
  // The address is well formed, so parsing accepts it. It is refused because the control's
  // selection starts at row 2 and not at row 9999999.
  fireEvent.change(screen.getByRole('textbox'), { target: { value: 'A9999999' } });
  expect(attach()).toBeNull();
  expect(screen.getByRole('alert').textContent).toBe('There are no such cells');

  // The click replaces the refused address with A2:B3, whose first corner matches the control's
  // selection.
  fireEvent.click(screen.getByText('grid'));
  expect(attach()).toEqual({
    conversationId: '3',
    target: {
      artifact_id: 7,
      label: 'prices.xlsx · Parts · A2:B3',
      part: { kind: 'cells', range: selected },
    },
    selectedContent: 'F-200\t49\nF-351\t62',
  });
});
