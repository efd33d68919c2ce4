import { build } from '../building/build.ts';
import { ensureChromium } from '../lib/chromium.ts';
import { ensureTestPrograms } from '../lib/test-programs.ts';
import { runTool } from '../lib/tool.ts';
import { ensureElectron, runsOnElectron } from '../running/application.ts';

const electronArgument = process.argv.indexOf('--electron');
if (electronArgument !== -1) {
  process.argv.splice(electronArgument, 1);
  process.env.TORVAN_ELECTRON = '1';
}
ensureChromium();
ensureTestPrograms();
if (runsOnElectron()) ensureElectron();
await build({ withDevelopmentPages: true });
// Playwright looks for names in whole paths, and the folder that the project lies in may have one of them.
for (let i = 2; process.argv[i]?.startsWith('-') === false; i++)
  process.argv[i] = `[\\/]e2e[\\/].*${process.argv[i]}`;
runTool('playwright', 'test', '--config=e2e');
