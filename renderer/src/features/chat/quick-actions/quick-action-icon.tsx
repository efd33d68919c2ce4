import createSanitizer from 'dompurify';
import { useMemo } from 'react';

/** Shows an SVG icon from the service, without scripts, links and anything that would be loaded from elsewhere. */
export function QuickActionIcon({ markup }: { markup: string }) {
  const html = useMemo(() => ({ __html: sanitizeIcon(markup) }), [markup]);
  // biome-ignore lint/security/noDangerouslySetInnerHtml: sanitised just above.
  return html.__html && <span aria-hidden="true" dangerouslySetInnerHTML={html} />;
}

const sanitizer = createSanitizer(window);
sanitizer.addHook('uponSanitizeAttribute', (_element, attribute) => {
  const isOutside = /^(?:xlink:)?href$/.test(attribute.attrName) && !attribute.attrValue.startsWith('#');
  if (isOutside || /url\(\s*['"]?(?!#)/i.test(attribute.attrValue)) attribute.keepAttr = false;
});

export function sanitizeIcon(markup: string): string {
  return sanitizer.sanitize(markup, {
    USE_PROFILES: { svg: true },
    FORBID_TAGS: ['foreignObject', 'style', 'image', 'a'],
  });
}
