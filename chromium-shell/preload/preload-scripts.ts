import { readFileSync } from 'node:fs';
import { connectToMainProcess, type KeyQuestionOptions } from './connect-to-main-process.ts';
import { joinWorlds } from './join-worlds.ts';
import { createMenuBar } from './menu-bar.ts';
import { pageWorld } from './page-world.ts';
import { type PreloadOptions, preloadWorld } from './preload-world.ts';
import { watchInput } from './watch-input.ts';
import { webViewElements } from './web-view-elements.ts';
import { createWireFormat } from './wire-format.ts';

/** The scripts that Chromium runs in every new document before those of the page. */
export function preloadScripts(
  preloadPath: string | undefined,
  options: PreloadOptions,
  keyQuestions: KeyQuestionOptions,
): { page: string; preload: string } {
  const script = preloadPath ? readFileSync(preloadPath, 'utf8') : '';
  const preload = `function (require, module, exports, process) {${script}\n}`;
  return {
    page: `(${pageWorld})(${joinWorlds}, ${options.hasWebViews ? webViewElements : undefined})`,
    preload: `{
      const main = (${connectToMainProcess})(${JSON.stringify(keyQuestions)});
      const menuBar = ${options.hasMenuBar} && window === window.top ? (${createMenuBar})(main) : undefined;
      (${watchInput})(main, ${options.isVisible});
      (${preloadWorld})(${joinWorlds}, ${createWireFormat}, main, menuBar, ${JSON.stringify(options)}, ${preload});
    }`,
  };
}
