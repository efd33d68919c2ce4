// @vitest-environment jsdom
import { fireEvent, render, screen } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import { openTestPage } from '#renderer/shared/testing/open-test-page.ts';
import { ImageDocumentViewer } from './image-document-viewer.tsx';

test('a picture that is opened again has its old address, unless it turned out to be none', async () => {
  await openTestPage();
  // Numbered addresses show whether a picture was made anew or taken from before.
  let made = 0;
  URL.createObjectURL = () => `blob:${++made}`;
  URL.revokeObjectURL = vi.fn();
  const fetched = vi.fn(async () => new Response('picture'));
  vi.stubGlobal('fetch', fetched);
  // Each opening has another signature, as a renewed address would, while the path stays the same.
  const open = async (signature: number) => {
    const view = render(
      <ImageDocumentViewer filePath="a.png" renderUrl={`https://s/1/a.png?signature=${signature}`} />,
    );
    return { ...view, image: await screen.findByRole('img', { name: 'a.png' }) };
  };
  const first = await open(1);
  first.unmount();
  const second = await open(2);
  // Neither closing the first view nor the new signature led to a second fetch.
  expect(second.image.getAttribute('src')).toBe('blob:1');
  expect(fetched).toHaveBeenCalledTimes(1);

  // The browser reports that the data is no picture. The view then gives the address up, so the
  // next opening makes "blob:2" instead of failing on the old one again.
  fireEvent.error(second.image);
  expect(URL.revokeObjectURL).toHaveBeenCalledExactlyOnceWith('blob:1');
  second.unmount();
  expect((await open(3)).image.getAttribute('src')).toBe('blob:2');
});
