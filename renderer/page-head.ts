import type { HtmlTagDescriptor, Plugin } from 'vite';

/** What every page carries in its head before anything of its own. */
export function pageHead(): Plugin {
  return {
    name: 'page-head',
    transformIndexHtml: {
      order: 'post',
      handler: (_html, { bundle = {} }) => [
        { tag: 'meta', attrs: { charset: 'utf-8' }, injectTo: 'head-prepend' },
        { tag: 'script', attrs: { src: './assets/before-modules.js' }, injectTo: 'head-prepend' },
        ...Object.keys(bundle)
          .filter((file) => /PretendardVariable.*\.woff2$/.test(file))
          .map(loadAtOnce),
        { tag: 'link', attrs: { rel: 'icon', href: './assets/icon.svg' }, injectTo: 'head' },
      ],
    },
  };
}

/** The style sheets would ask for the font only once the page has text, which then waits for it. */
function loadAtOnce(font: string): HtmlTagDescriptor {
  const attrs = { rel: 'preload', as: 'font', type: 'font/woff2', crossorigin: true, href: `./${font}` };
  return { tag: 'link', attrs, injectTo: 'head' };
}
