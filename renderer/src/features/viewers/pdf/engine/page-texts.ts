/*
 * Fills in the labels that the PDF library leaves on page elements as data attributes, with the
 * app's own translations. A table maps each known key to the function that writes its text. An
 * observer applies it to added elements and to changed arguments, and a change of language runs it
 * over the whole tree again.
 */
import i18next from 'i18next';

/** Labels on pages for which the library expects translations, by the library's keys. */
const texts: Record<string, (element: HTMLElement, args: Record<string, never>) => void> = {
  'pdfjs-page-landmark': (page, { page: number }) => {
    page.ariaLabel = i18next.t('viewers:previewPage', { number });
  },
  'pdfjs-text-annotation-type': (sign) => sign.setAttribute('alt', i18next.t('viewers:pdf.note')),
  'pdfjs-annotation-date-time-string': (date, { dateObj }) => {
    const format = new Intl.DateTimeFormat(i18next.language, { dateStyle: 'medium', timeStyle: 'short' });
    date.textContent = format.format(dateObj);
  },
};

/** Translates these labels, also on pages that are drawn later. Returns a function that stops it. */
export function followPageTexts(pages: HTMLElement): () => void {
  const say = (element: Element) => {
    if (!(element instanceof HTMLElement)) return;
    const { l10nId = '', l10nArgs = '{}' } = element.dataset;
    // Keys without an entry in the table are passed over, and missing arguments count as an empty
    // object.
    texts[l10nId]?.(element, JSON.parse(l10nArgs));
  };
  const sayWithin = (element: Element) => {
    say(element);
    element.querySelectorAll('[data-l10n-id]').forEach(say);
  };
  const observer = new MutationObserver((changes) => {
    for (const { type, target, addedNodes } of changes) {
      if (type === 'attributes') say(target as Element);
      // A date written above arrives here too, as an added text node. The check for an element
      // passes over it, so writing starts no loop.
      for (const node of addedNodes) if (node instanceof Element) sayWithin(node);
    }
  });
  observer.observe(pages, { subtree: true, childList: true, attributeFilter: ['data-l10n-args'] });
  const sayAll = () => sayWithin(pages);
  i18next.on('languageChanged', sayAll);
  return () => {
    observer.disconnect();
    i18next.off('languageChanged', sayAll);
  };
}
