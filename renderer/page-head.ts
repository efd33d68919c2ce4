import type { Plugin } from 'vite';

/** What every page carries in its head before anything of its own. */
export function pageHead(): Plugin {
  return {
    name: 'page-head',
    transformIndexHtml: {
      order: 'post',
      handler: () => [
        { tag: 'meta', attrs: { charset: 'utf-8' }, injectTo: 'head-prepend' },
        { tag: 'script', attrs: { src: './assets/before-modules.js' }, injectTo: 'head-prepend' },
        { tag: 'link', attrs: { rel: 'icon', href: './assets/icon.svg' }, injectTo: 'head' },
      ],
    },
  };
}
