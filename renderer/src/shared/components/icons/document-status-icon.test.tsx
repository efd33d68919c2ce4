// @vitest-environment jsdom
import { render } from '@testing-library/react';
import { expect, test } from 'vitest';
import '../../testing/clean-dom.ts';
import { type DocumentStatus, DocumentStatusIcon } from './document-status-icon.tsx';

const pdf = 'M6 12V6.5h2.3a1.6 1.6 0 0 1 0 3.3H6';

test.each<[string, DocumentStatus | null, boolean, string, RegExp]>([
  ['a.pdf', 'PROCESSING', true, '24', /circle/],
  ['a.pdf', null, true, '24', /circle/],
  ['a.pdf', 'FAILED', true, '24', /danger-text/],
  ['a.pdf', 'FAILED', false, '16', new RegExp(pdf)],
  ['A.PDF', 'COMPLETED', true, '16', new RegExp(pdf)],
  ['Makefile', 'PENDING', true, '24', /lucide-folder/],
  ['a.zip', null, false, '16', /file-text/],
  ['a.png', null, false, '16', /file-image/],
  ['a.odt', null, false, '16', /file-word/],
])('%s in state %s, state shown: %s', (fileName, status, isValidForUpload, width, content) => {
  const { container } = render(
    <DocumentStatusIcon {...{ fileName, status, isValidForUpload }} isFolder={false} size={24} />,
  );
  expect(container.querySelector('svg')?.getAttribute('width')).toBe(width);
  expect(container.innerHTML).toMatch(content);
});
