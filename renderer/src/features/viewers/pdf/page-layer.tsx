import { type ReactNode, useLayoutEffect, useState } from 'react';
import { createPortal } from 'react-dom';

interface PageLayerProps {
  page: HTMLElement;
  className?: string;
  children: ReactNode;
}

/** A layer on a page. The library removes it whenever it draws the page again, so it is added again. */
export function PageLayer({ page, className = '', children }: PageLayerProps) {
  const [layer] = useState(() => document.createElement('div'));
  layer.className = className;

  useLayoutEffect(() => {
    const keep = () => {
      if (layer.parentNode !== page) page.append(layer);
    };
    const observer = new MutationObserver(keep);
    observer.observe(page, { childList: true });
    keep();
    return () => {
      observer.disconnect();
      layer.remove();
    };
  }, [layer, page]);

  return createPortal(children, layer);
}
