import { runTool } from '../lib/tool.ts';

runTool('biome', 'check', '--write', '.');
