import { expect, test } from 'vitest';
import { readPlainText } from '../../processing/readers/plain-text.ts';
import { mainLanguage } from './main-language.ts';

test.each([
  [
    'Spanish',
    'El contrato termina el 31 de mayo de 2031. Cualquiera de las partes puede rescindirlo con tres meses de antelación, siempre que lo haga por escrito.',
  ],
  [
    'English',
    'The council decided that the old mill stays closed until the roof has been repaired, and that a new report will be read by all of its members.',
  ],
  // Names and versions have no language, but some letters of each.
  [
    '',
    'remark-gfm micromark-extension-gfm Options mdast-util-gfm unified rehype-raw rehype-slug 4.0.1 vfile npm install esm.sh CommonJS Node.js 16 v3 release tokenizer stringify',
  ],
])('%s', (language, text) => {
  expect(mainLanguage(readPlainText(`${text} ${text}`))).toBe(language);
});
