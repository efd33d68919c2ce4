import { basename } from 'node:path';
import { realPlace } from '../../../core/user-files/real-place.ts';
import { ComputerToolError } from '../tool-error.ts';
import { readParts, statusOf } from './files.ts';
import type { Fingerprints } from './fingerprints.ts';
import { type PcTool, requireConsent, shorten, textsIn } from './pc-tool.ts';
import { absolutePath } from './places.ts';

const MOST_FILES = 10;
const MIB = 1024 * 1024;
const LARGEST_FILE = 300 * MIB;
const LARGEST_CALL = 600 * MIB;

/** Uploads files for the agent. */
export const uploadTool =
  (fingerprints: Fingerprints): PcTool =>
  async ({ folders, mode }, call) => {
    const named = textsIn(call.input, 'paths').map((path) => absolutePath(path, folders.home));
    // The user has to see where links lead.
    const paths = await Promise.all(named.map(realPlace));
    if (paths.length < 1 || paths.length > MOST_FILES)
      throw new ComputerToolError('invalid_input', 'paths는 1~10개다.');
    await assertReadable(paths);
    if (mode() === 'ask') {
      await requireConsent(
        call,
        { tool: 'upload', paths },
        {
          unanswered: '사용자가 파일 보내기 확인에 답하지 않았다.',
          denied: '사용자가 PC 파일을 서버로 보내는 것을 거부했다. 파일 없이 할 수 있는 데까지 한다.',
          target: paths.join(', '),
        },
      );
    }
    const uploads = [];
    for (const path of paths) {
      const parts: Uint8Array[] = [];
      for await (const bytes of readParts(path)) {
        call.signal.throwIfAborted();
        parts.push(bytes);
      }
      const data = Buffer.concat(parts);
      fingerprints.keep(path, data);
      uploads.push({ name: basename(path), data, meta: { source: path, mode: 'pc' } });
    }
    const names = uploads.map(({ name }) => name).join(', ');
    return { done: `PC 파일 ${uploads.length}개를 서버 셸로 보냈다(대상: ${shorten(names, 80)})`, uploads };
  };

async function assertReadable(paths: readonly string[]): Promise<void> {
  let total = 0;
  for (const path of paths) {
    const found = await statusOf(path);
    if (!found) throw new ComputerToolError('file_not_found', `파일이 없다: ${path}`);
    if (found.kind === 'folder') {
      const message = `폴더는 올릴 수 없다: ${path}. computer_shell로 zip을 만든 뒤 그 파일을 올린다.`;
      throw new ComputerToolError('invalid_input', message);
    }
    if (found.size > LARGEST_FILE)
      throw new ComputerToolError('invalid_input', `파일이 300MiB를 넘는다: ${path}`);
    total += found.size;
  }
  if (total > LARGEST_CALL) {
    const message = '한 번에 올리는 합계가 600MiB를 넘는다. 나눠 올린다.';
    throw new ComputerToolError('invalid_input', message);
  }
}
