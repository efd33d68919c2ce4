import type { OgMetadata } from '#shared/ipc/namespaces/link-metadata.ts';
import { type HtmlFacts, readHtmlFacts } from './html-facts.ts';

/** In order of preference: Open Graph, Twitter cards, the page's own title and description, JSON-LD. */
export function extractOgMetadata(html: string, pageUrl: string): OgMetadata {
  const facts = readHtmlFacts(html);
  const meta = (...names: string[]) => names.map((name) => facts.meta.get(name));
  const link = (relation: string) => facts.links.get(relation);
  const record = (...path: string[]) => findInRecords(facts, path);
  return {
    title: firstText(...meta('og:title', 'twitter:title'), facts.title, record('headline'), record('name')),
    description: firstText(
      ...meta('og:description', 'twitter:description', 'description'),
      record('description'),
    ),
    image: firstAddress(
      pageUrl,
      ...meta('og:image:secure_url', 'og:image:url', 'og:image', 'twitter:image', 'twitter:image:src'),
      link('image_src'),
      record('image'),
      record('image', 'url'),
    ),
    url: firstAddress(pageUrl, ...meta('og:url', 'twitter:url'), link('canonical'), record('url')),
    publisher: firstText(...meta('og:site_name', 'application-name'), record('publisher', 'name')),
  };
}

function findInRecords({ records }: HtmlFacts, path: readonly string[]): string | undefined {
  return records.map((record) => textAt(record, path)).find((text) => text !== undefined);
}

function textAt(value: unknown, [key, ...rest]: readonly string[]): string | undefined {
  const single = Array.isArray(value) ? value[0] : value;
  if (key === undefined) return typeof single === 'string' ? single : undefined;
  return typeof single === 'object' && single !== null ? textAt(single[key], rest) : undefined;
}

function firstText(...candidates: (string | undefined)[]): string | null {
  const texts = candidates.map((candidate) => candidate?.replace(/\s+/g, ' ').trim());
  return texts.find(Boolean) ?? null;
}

/** Resolves relative addresses and accepts only http and https. */
function firstAddress(pageUrl: string, ...candidates: (string | undefined)[]): string | null {
  const addresses = candidates.map((candidate) => candidate && URL.parse(candidate.trim(), pageUrl));
  const address = addresses.find((url) => url && /^https?:$/.test(url.protocol));
  return address ? address.href : null;
}
