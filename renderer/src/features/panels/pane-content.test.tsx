// @vitest-environment jsdom
import { act, render, screen } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import i18next from 'i18next';
import { useAtomValue } from 'jotai';
import { useContext, useEffect, useEffectEvent } from 'react';
import { expect, test } from 'vitest';
import { filePanelKind } from '#renderer/features/viewers/file-panel.tsx';
import { openTestPage } from '#renderer/shared/testing/open-test-page.ts';
import { MemoryNeed, PaneContent } from './pane-content.tsx';
import { type PanelContentProps, registerPanelKinds } from './panel-kinds.ts';
import { activePanelAtom, clearPanels, closePanel, filePanel, openPanel, updatePanel } from './panels.ts';

/**
 * Ids whose content throws. The first test empties the set, and it stays empty for those after it.
 */
const broken = new Set(['a.pdf']);

/**
 * Steered by the panel's id: it throws for what `broken` holds, and for `large` it reports its
 * need for memory once mounted.
 */
function Document({ panel }: PanelContentProps<'file'>) {
  if (broken.has(panel.id)) throw new Error('broken document');
  // `PaneContent` passes a new function at every render; the effect event keeps that from running
  // the effect again.
  const needMemory = useEffectEvent(useContext(MemoryNeed));
  useEffect(() => {
    if (panel.id === 'large') needMemory();
  }, [panel.id]);
  return <p>{panel.id}</p>;
}

test('a panel that fails leaves the one beside it alone, and can be tried again', async () => {
  await openTestPage();
  registerPanelKinds({ file: { ...filePanelKind, Content: Document } });
  render(
    <>
      <PaneContent pane="main" panel={filePanel('a.pdf')} isFocused />
      <PaneContent pane="sub" panel={filePanel('b.pdf')} isFocused={false} />
    </>,
  );
  screen.getByText('b.pdf');
  screen.getByText(i18next.t('errors:partFailed'));
  // The cause has to go before the click, or the content would throw again.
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
  // The caret starts between a and d. If the field got its new text only with a deferred render,
  // the caret would jump to the end after the b, and the c would make it abdc. The panel's id
  // stays ad throughout, so the change counts as one within the panel and does not wait.
  await userEvent.type(field, 'bc', { initialSelectionStart: 1, initialSelectionEnd: 1 });
  expect(field.value).toBe('abcd');
});

test('the documents that were read last stay behind the one on view, until they close', async () => {
  await openTestPage();
  registerPanelKinds({ file: { ...filePanelKind, Content: Document } });
  clearPanels();
  render(<ActivePane />);
  // The async `act` lets the deferred change of panels finish before anything is checked.
  const open = (name: string) => act(async () => openPanel(filePanel(name)));
  await open('1');
  const first = screen.getByText('1');
  // The recent ids are now 4, 3, 2, 1: one on view and three hidden, the most that are kept.
  for (const name of ['2', '3', '4']) await open(name);
  await open('1');
  // The very same element, so the content was hidden and not mounted anew.
  expect(screen.getByText('1')).toBe(first);
  const shown = () =>
    Array.from(document.querySelectorAll('[data-on-view="true"]'), (panel) => panel.textContent);
  expect(shown()).toEqual(['1']);

  // The recent ids were 1, 4, 3, 2; with 5 in front, 2 is the fifth and drops out.
  await open('5');
  expect(screen.queryByText('2')).toBeNull();
  // 4 is still among the recent ids, but its pane no longer lists it.
  await act(async () => closePanel('4'));
  expect(screen.queryByText('4')).toBeNull();
  expect(shown()).toEqual(['5']);

  // It may stay while on view; once 5 is in front it is left out, though it is the latest of the
  // hidden ones.
  await open('large');
  await open('5');
  expect(screen.queryByText('large')).toBeNull();
});
