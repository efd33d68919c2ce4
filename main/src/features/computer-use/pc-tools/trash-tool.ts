import { basename, extname, join } from 'node:path';
import { SYNC_SUPPORTED_EXTENSIONS } from '#shared/documents/types.ts';
import { messageOf } from '#shared/errors/describe-error.ts';
import { isWithin } from '../../../core/paths/is-within.ts';
import { type FileKind, userFiles } from '../../../core/user-files/user-files.ts';
import { ComputerToolError } from '../tool-error.ts';
import { type PcTool, requireConsent, shorten, textsIn } from './pc-tool.ts';
import { absolutePath, protectionOf } from './places.ts';

const MOST_PATHS = 50;
const MOST_ENTRIES = 20_000;
const documentExtensions: ReadonlySet<string> = new Set(SYNC_SUPPORTED_EXTENSIONS);

export const trashTool: PcTool = async ({ platform, folders, mode, moveToTrash }, call) => {
  const paths = [...new Set(textsIn(call.input, 'paths').map((path) => absolutePath(path, folders.home)))];
  if (paths.length === 0) {
    throw new ComputerToolError('invalid_input', 'paths(휴지통으로 보낼 경로)가 필요하다.');
  }
  if (paths.length > MOST_PATHS) {
    throw new ComputerToolError('invalid_input', 'paths는 한 번에 50개까지다. 나눠 보낸다.');
  }
  const projects = await call.projects;
  const failed: { path: string; reason: string }[] = [];
  const targets: string[] = [];
  for (const path of paths) {
    const protection = await protectionOf(path, { platform, folders, ...projects });
    const exists = (await kindOf(path)) !== undefined;
    const reason = protection ? `보호된 위치: ${protection}` : exists ? undefined : '없는 경로';
    if (reason) failed.push({ path, reason });
    else targets.push(path);
  }
  if (targets.length === 0) return { done: '휴지통으로 보낸 항목이 없다.', trashed: [], failed };

  const { projectPath } = projects;
  const documents = new Map(
    await Promise.all(targets.map(async (path) => [path, await countDocuments(path, projectPath)] as const)),
  );
  const countIn = (items: readonly string[]) =>
    items.reduce((sum, path) => sum + (documents.get(path) ?? 0), 0);
  if (mode() === 'ask') {
    await requireConsent(
      call,
      { tool: 'trash', paths: targets, projectDocs: countIn(targets) },
      {
        unanswered: '사용자가 휴지통 보내기 확인에 답하지 않았다.',
        denied: '사용자가 휴지통으로 보내는 것을 거부했다. 같은 요청을 되풀이하지 않는다.',
        target: targets.join(', '),
      },
    );
  }
  const trashed: string[] = [];
  for (const path of targets) {
    call.signal.throwIfAborted();
    try {
      await moveToTrash(path);
      trashed.push(path);
    } catch (error) {
      failed.push({ path, reason: messageOf(error).slice(0, 200) });
    }
  }
  const names = trashed.map((path) => basename(path)).join(', ');
  return {
    done: `휴지통으로 ${trashed.length}개를 보냈다(대상: ${shorten(names, 80)})`,
    trashed,
    failed,
    project_docs: countIn(trashed),
  };
};

/** The number of documents of the open project folder that would be deleted with the item. */
async function countDocuments(path: string, projectPath: string | null): Promise<number> {
  if (!projectPath || !isWithin(projectPath, path)) return 0;
  let entriesLeft = MOST_ENTRIES;
  const isDocument = (name: string) =>
    !/^(?:~\$|\._)/.test(name) && documentExtensions.has(extname(name).slice(1).toLowerCase());
  const countIn = async (folder: string): Promise<number> => {
    let count = 0;
    for (const entry of await userFiles.readFolder(folder).catch(() => [])) {
      entriesLeft -= 1;
      if (entriesLeft < 0) return count;
      if (entry.kind === 'file') count += Number(isDocument(entry.name));
      else if (entry.kind === 'folder' && entry.name !== '.git' && entry.name !== 'node_modules')
        count += await countIn(join(folder, entry.name));
    }
    return count;
  };
  return (await kindOf(path)) === 'folder' ? countIn(path) : Number(isDocument(basename(path)));
}

/** Undefined if there is no such item. Links are not followed, since they are deleted themselves. */
async function kindOf(path: string): Promise<FileKind | undefined> {
  return userFiles.lstat(path).then(
    ({ kind }) => kind,
    () => undefined,
  );
}
