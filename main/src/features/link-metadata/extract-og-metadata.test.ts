import { expect, test } from 'vitest';
import { extractOgMetadata } from './extract-og-metadata.ts';

const none = { title: null, description: null, image: null, url: null, publisher: null };
const ld = (record: unknown) => `<script type="application/ld+json">${JSON.stringify(record)}</script>`;

test.each([
  ['nothing at all', '<p>Hello', none],
  [
    'Open Graph before the rest',
    `<title>Own</title><meta name="twitter:title" content="Twitter"><meta property="og:title" content="A &amp; B">
     <meta property="og:image" content="/a.png"><meta property="og:site_name" content="Site">`,
    { ...none, title: 'A & B', image: 'https://site.example/a.png', publisher: 'Site' },
  ],
  [
    "the page's own tags",
    `<title> Two
       lines </title><svg><title>Icon</title></svg><meta name="Description" content="About"><link rel="canonical" href="../b">`,
    { ...none, title: 'Two lines', description: 'About', url: 'https://site.example/b' },
  ],
  [
    'JSON-LD',
    ld({
      '@graph': [
        { headline: 'News', image: [{ url: 'https://x.example/1.png' }], publisher: { name: 'Press' } },
      ],
    }),
    { ...none, title: 'News', image: 'https://x.example/1.png', publisher: 'Press' },
  ],
  [
    'what is no address of the web',
    '<meta property="og:url" content="javascript:alert(1)"><meta property="og:image" content="http://">',
    none,
  ],
  [
    'a damaged record',
    '<script type="application/ld+json">{oops</script><title>T</title>',
    { ...none, title: 'T' },
  ],
])('metadata of a page with %s', (_name, html, expected) => {
  expect(extractOgMetadata(html, 'https://site.example/dir/page')).toEqual(expected);
});
