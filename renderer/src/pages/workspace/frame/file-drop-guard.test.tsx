// @vitest-environment jsdom
import { fireEvent, render } from '@testing-library/react';
import { expect, test } from 'vitest';
import '#renderer/shared/testing/clean-dom.ts';
import { FileDropGuard } from './file-drop-guard.tsx';

// fireEvent returns false when a handler has called preventDefault, so a refused event is expected
// to give false. Dragged text must pass untouched, or dropping it would stop working elsewhere.
test.each([
  ['Files', true],
  ['text/plain', false],
])('the browser opens no file that is let go anywhere: %s', (type, isRefused) => {
  render(<FileDropGuard />);
  for (const event of [fireEvent.dragOver, fireEvent.drop])
    expect(event(document.body, { dataTransfer: { types: [type] } })).toBe(!isRefused);
});
