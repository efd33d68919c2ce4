import { build } from '../lib/build.ts';
import { ensureChromium } from '../lib/chromium.ts';
import { runTool } from '../lib/tool.ts';

ensureChromium();
await build();
runTool('vitest', 'run', '--project=process');
