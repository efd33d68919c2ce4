import { build } from '../lib/build.ts';
import { ensureChromium } from '../lib/chromium.ts';
import { runTool } from '../lib/tool.ts';

if (process.platform === 'linux') ensureChromium();
await build();
runTool('vitest', 'run', '--project=process');
