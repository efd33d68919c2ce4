import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { join } from 'node:path';
import { projectRoot } from '../lib/project.ts';
import { writeThirdPartyNotices } from '../lib/third-party-notices.ts';
import { toolCommand } from '../lib/tool.ts';

/** Makes what people install out of what was built; `args` are the packager's own. Answers its exit code. */
export async function pack(args: string[], stdio: 'inherit' | 'ignore' = 'inherit'): Promise<number> {
  writeThirdPartyNotices(join(projectRoot, 'out/licenses/THIRD_PARTY_NOTICES.txt'));
  const command = toolCommand([
    'electron-builder',
    '--config',
    'packaging/electron-builder.yml',
    '--publish',
    'never',
    ...args,
  ]);
  const packager = spawn(process.execPath, command, { cwd: projectRoot, stdio });
  const [code] = await once(packager, 'exit');
  return code ?? 1;
}
