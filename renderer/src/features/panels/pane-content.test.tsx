// @vitest-environment jsdom
import { render, screen } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import i18next from 'i18next';
import { useAtomValue } from 'jotai';
import { expect, test, vi } from 'vitest';
import { filePanelKind } from '#renderer/features/viewers/file-panel.tsx';
import { openTestPage } from '#renderer/shared/testing/open-test-page.ts';
import { PaneContent } from './pane-content.tsx';
import { type PanelContentProps, registerPanelKinds } from './panel-kinds.ts';
import { activePanelAtom, filePanel, openPanel, updatePanel } from './panels.ts';

const broken = new Set(['a.pdf']);

function Document({ panel }: PanelContentProps<'file'>) {
  if (broken.has(panel.id)) throw new Error('broken document');
  return <p>{panel.id}</p>;
}

test('a panel that fails leaves the one beside it alone, and can be tried again', async () => {
  await openTestPage();
  vi.spyOn(console, 'error').mockImplementation(() => {});
  registerPanelKinds({ file: { ...filePanelKind, Content: Document } });
  render(
    <>
      <PaneContent pane="main" panel={filePanel('a.pdf')} isFocused />
      <PaneContent pane="sub" panel={filePanel('b.pdf')} isFocused={false} />
    </>,
  );
  screen.getByText('b.pdf');
  screen.getByText(i18next.t('errors:partFailed'));
  broken.clear();
  await userEvent.click(screen.getByRole('button', { name: i18next.t('common:retry') }));
  screen.getByText('a.pdf');
  expect(screen.queryByRole('alert')).toBeNull();
});

function Field({ panel }: PanelContentProps<'file'>) {
  return (
    <input
      value={panel.filePath}
      onChange={(event) => updatePanel(panel, { filePath: event.target.value })}
    />
  );
}

function ActivePane() {
  const panel = useAtomValue(activePanelAtom);
  return panel && <PaneContent pane="main" panel={panel} isFocused />;
}

test('a field whose text is held by its panel takes what is typed into its middle', async () => {
  await openTestPage();
  registerPanelKinds({ file: { ...filePanelKind, Content: Field } });
  openPanel(filePanel('ad'));
  render(<ActivePane />);
  const field = screen.getByRole<HTMLInputElement>('textbox');
  await userEvent.type(field, 'bc', { initialSelectionStart: 1, initialSelectionEnd: 1 });
  expect(field.value).toBe('abcd');
});
