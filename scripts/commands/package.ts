import { join } from 'node:path';
import { build } from '../lib/build.ts';
import { projectRoot } from '../lib/project.ts';
import { writeThirdPartyNotices } from '../lib/third-party-notices.ts';
import { runTool } from '../lib/tool.ts';

await build();
writeThirdPartyNotices(join(projectRoot, 'out/licenses/THIRD_PARTY_NOTICES.txt'));
runTool('electron-builder', '--config', 'packaging/electron-builder.yml', '--publish', 'never');
