// @vitest-environment jsdom
import { fireEvent, render, screen } from '@testing-library/react';
import { type ReactNode, useRef } from 'react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import '../testing/clean-dom.ts';
import type { DismissableLayer } from './dismissable-layers.ts';
import { installDismissableLayerListeners } from './layer-listeners.ts';
import { useDismissableLayer } from './use-dismissable-layer.ts';

let remove: () => void;
beforeEach(() => {
  remove = installDismissableLayerListeners();
});
afterEach(() => remove());

type LayerProps = Partial<DismissableLayer> & { name: string; open?: boolean; children?: ReactNode };

const dismissed = vi.fn<(name: string) => void>();
beforeEach(() => dismissed.mockClear());

function Layer({ name, open = true, children, ...options }: LayerProps) {
  const layerRef = useRef<HTMLDivElement>(null);
  useDismissableLayer({ open, layerRef, onDismiss: () => dismissed(name), ...options });
  return (
    <div ref={layerRef} data-testid={name}>
      {children}
    </div>
  );
}

const pressEscape = () => fireEvent.keyDown(document.body, { key: 'Escape' });
const names = () => dismissed.mock.calls.flat();

test('an enclosing layer that opens later still lies below the one inside it', () => {
  const overlays = (outerOpen: boolean, innerOpen: boolean) => (
    <Layer name="outer" open={outerOpen}>
      <Layer name="inner" open={innerOpen} />
    </Layer>
  );
  const { rerender } = render(overlays(false, true));
  rerender(overlays(true, true));
  pressEscape();
  fireEvent.mouseDown(document.body);
  rerender(overlays(true, false));
  pressEscape();
  expect(names()).toEqual(['inner', 'inner', 'outer']);
});

test('presses inside, on the opener and on what is marked never close', () => {
  const opener = { current: document.createElement('button') };
  document.body.append(opener.current);
  render(
    <>
      <Layer name="menu" additionalInsideRefs={[opener]}>
        <i data-testid="item" />
      </Layer>
      <div data-ignore-outside-click="">
        <i data-testid="toast" />
      </div>
    </>,
  );
  for (const inside of [screen.getByTestId('item'), opener.current, screen.getByTestId('toast')]) {
    fireEvent.mouseDown(inside);
  }
  fireEvent.pointerDown(document.body);
  expect(names()).toEqual([]);
  fireEvent.mouseDown(document.body);
  expect(names()).toEqual(['menu']);
});

test('a layer may listen to pointer presses instead', () => {
  render(<Layer name="menu" outsideEvent="pointerdown" />);
  fireEvent.mouseDown(document.body);
  expect(names()).toEqual([]);
  fireEvent.pointerDown(document.body);
  expect(names()).toEqual(['menu']);
});

test('the topmost layer shields the lower ones also when it stays, and leaves the key to others', () => {
  const onKeyDown = vi.fn();
  window.addEventListener('keydown', onKeyDown);
  render(
    <>
      <Layer name="lower" />
      <Layer name="busy" closeOnEscape={false} closeOnOutsideClick={false} />
    </>,
  );
  pressEscape();
  fireEvent.mouseDown(document.body);
  window.removeEventListener('keydown', onKeyDown);
  expect(names()).toEqual([]);
  expect(onKeyDown).toHaveBeenCalledTimes(1);
});

test('Escape during the composition of a syllable belongs to the input method', () => {
  render(<Layer name="menu" />);
  fireEvent.keyDown(document.body, { key: 'Escape', isComposing: true });
  expect(names()).toEqual([]);
});
