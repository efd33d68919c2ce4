import { runTool } from '../lib/tool.ts';

runTool('vitest', 'run', '--project=unit');
