import { expect, test } from 'vitest';
import { viewerKindForPath } from './viewer-kind.ts';

const service = 'https://service/storage/1/document';

test.each([
  ['Report.MD', undefined, 'markdown'],
  ['notes.markdown?x=1#top', undefined, 'markdown'],
  ['a.b.txt', `${service}.png`, 'text'],
  ['Team #2/C# notes.txt', undefined, 'text'],
  ['Plan #3.xlsx', `${service}.pdf`, 'excel'],
  ['archive.tar', undefined, 'pdf'],
  ['v1.2\\LICENSE', undefined, 'pdf'],
  ['order.hwp', `${service}.xlsx?token=a.txt`, 'excel'],
  ['order.hwp', `${service}.png`, 'image'],
  ['order.hwp', `${service}.csv`, 'pdf'],
  ['order.CSV', `${service}.pdf`, 'excel'],
])('%s, rendered as %s, is shown as %s', (path, renderUrl, kind) => {
  expect(viewerKindForPath(path, renderUrl)).toBe(kind);
});
