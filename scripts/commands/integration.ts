import { build } from '../lib/build.ts';
import { ensureChromium } from '../lib/chromium.ts';
import { ensureDisplayPrograms } from '../lib/display-programs.ts';
import { runTool } from '../lib/tool.ts';

ensureChromium();
ensureDisplayPrograms();
await build();
runTool('vitest', 'run', '--project=process');
