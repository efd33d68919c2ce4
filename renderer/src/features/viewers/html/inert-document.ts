import DOMPurify from 'dompurify';

/** The document's own content security policy, which doesn't rely on that of the page around it. */
const POLICY =
  "default-src 'none'; img-src data:; media-src data:; font-src data:; style-src 'unsafe-inline'; form-action 'none'; base-uri 'none'";

/** Marks citations as on the other pages, but leaves the document's own marks alone. */
const PASSAGE = 'mark[data-passage] { color: inherit; background: #ffe08a; box-shadow: 0 0 0 2px #ffe08a; }';

const FOUND =
  '::highlight(found) { background: #3558cc3d; } ::highlight(found-current) { background: #3558cc85; }';

/** A readable column on white paper, for documents without styles. */
const READABLE =
  'body { max-width: 680px; margin: 0 auto; padding: 24px 32px 48px; color: #1c1d20; font: 15px/1.6 system-ui, sans-serif; } table { border-collapse: collapse; } th, td { padding: 6px 24px 6px 0; border-bottom: 1px solid #1c1d2020; text-align: left; }';

const ADDRESSES = ['src', 'srcset', 'poster', 'background', 'href', 'xlink:href'];

/**
 * The text and styles of an HTML document. Everything that runs or that loads something from elsewhere
 * is removed, so that nobody learns that it was opened.
 */
export function makeInertDocument(source: string): string {
  const purifier = DOMPurify(window);
  purifier.addHook('uponSanitizeAttribute', (element, attribute) => {
    const isLink = /^(?:a|area)$/i.test(element.nodeName);
    if (!ADDRESSES.includes(attribute.attrName) || isLink) return;
    attribute.keepAttr = /^\s*(?:data:|#)/i.test(attribute.attrValue);
  });
  const root = purifier.sanitize(source, { WHOLE_DOCUMENT: true, RETURN_DOM: true, FORBID_TAGS: ['form'] });
  if (!root) return '';
  const { ownerDocument: document } = root;
  const head = root.querySelector('head') ?? document.createElement('head');
  root.prepend(head);
  if (!root.querySelector('style, [style]')) {
    head.prepend(Object.assign(document.createElement('style'), { textContent: READABLE }));
  }
  head.append(Object.assign(document.createElement('style'), { textContent: `${PASSAGE} ${FOUND}` }));
  const policy = document.createElement('meta');
  policy.httpEquiv = 'Content-Security-Policy';
  policy.content = POLICY;
  head.prepend(policy);
  return `<!doctype html>${root.outerHTML}`;
}
