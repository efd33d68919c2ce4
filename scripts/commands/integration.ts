import { build } from '../building/build.ts';
import { ensureChromium } from '../lib/chromium.ts';
import { ensureTestPrograms } from '../lib/test-programs.ts';
import { runTool } from '../lib/tool.ts';

ensureChromium();
ensureTestPrograms();
await build();
runTool('vitest', 'run', '--project=process');
