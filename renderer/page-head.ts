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
          .map((font) => loadAtOnce(font, { as: 'font', type: 'font/woff2' })),
        loadAtOnce('build-settings.json', { as: 'fetch' }),
        { tag: 'link', attrs: { rel: 'icon', href: './assets/icon.svg' }, injectTo: 'head' },
      ],
    },
  };
}

/**
 * The style sheets would ask for the font only once the page has text, which then waits for it, and the scripts for the
 * settings once all of them have run.
 */
function loadAtOnce(file: string, kind: Record<string, string>): HtmlTagDescriptor {
  return {
    tag: 'link',
    attrs: { rel: 'preload', ...kind, crossorigin: true, href: `./${file}` },
    injectTo: 'head',
  };
}
