import { join } from 'node:path';
import { searchForm } from '#shared/documents/names.ts';
import type {
  FindProjectPathsInput,
  ListProjectFolderInput,
  ProjectPathKind,
  ProjectPathPage,
} from '#shared/ipc/namespaces/doc-sync.ts';
import { isWithin } from '../../../core/paths/is-within.ts';
import { userFiles } from '../../../core/user-files/user-files.ts';
import { resolveRootLinks } from './root-links.ts';

const DEFAULT_LIMIT = 100;
const MAX_LIMIT = 500;
const MAX_DEPTH = 10;

interface ProjectPath {
  /** Relative to the project, with "/" between its parts. */
  path: string;
  kind: ProjectPathKind;
}

const { compare } = new Intl.Collator();

/** Whatever has the text in its path, however deep it lies. */
export async function findProjectPaths(
  projectPath: string,
  { query, kind, cursor, limit }: FindProjectPathsInput,
): Promise<ProjectPathPage> {
  const wanted = searchForm(query.trim());
  if (wanted === '') throw new Error('검색어가 필요합니다.');
  const page = { skip: parsePageCursor(cursor), limit: parsePageLimit(limit) };
  const root = await userFiles.realpath(projectPath);
  const matches = async function* () {
    for await (const entry of walk(root, '', Infinity, await resolveSources(root))) {
      if ((kind ?? entry.kind) === entry.kind && searchForm(entry.path).includes(wanted)) yield entry;
    }
  };
  return toProjectPathPage(matches(), page);
}

export async function listProjectFolder(
  projectPath: string,
  { path = '', cursor, limit, depth }: ListProjectFolderInput,
): Promise<ProjectPathPage> {
  const relativePath = normalizeProjectRelativePath(path);
  const page = { skip: parsePageCursor(cursor), limit: parsePageLimit(limit) };
  const levels = parseListDepth(depth);
  const root = await userFiles.realpath(projectPath);
  const sources = await resolveSources(root);
  const folder = await resolveProjectFolder(root, relativePath, sources);
  return toProjectPathPage(walk(folder, relativePath, levels, folder === root ? sources : undefined), page);
}

/**
 * A folder's content from the top down, each folder ahead of what is in it. Links are passed over, but for
 * the given ones at the top.
 */
async function* walk(
  folder: string,
  prefix: string,
  depth: number,
  links: ReadonlyMap<string, string> = new Map(),
): AsyncGenerator<ProjectPath> {
  const entries = await userFiles.readFolder(folder);
  for (const entry of entries.sort((a, b) => compare(a.name, b.name))) {
    const path = prefix ? `${prefix}/${entry.name}` : entry.name;
    const subfolder =
      links.get(entry.name) ?? (entry.kind === 'folder' ? join(folder, entry.name) : undefined);
    if (subfolder !== undefined) {
      yield { path, kind: 'folder' };
      if (depth > 1) yield* walk(subfolder, path, depth - 1);
    } else if (entry.kind === 'file') yield { path, kind: 'file' };
  }
}

/**
 * The source folders of an integrated project. One that contains the project itself would lead to endless
 * recursion.
 */
async function resolveSources(root: string): Promise<Map<string, string>> {
  const links = await resolveRootLinks(root);
  for (const [name, target] of links) {
    if (isWithin(target, root) || (await userFiles.stat(target)).kind !== 'folder') links.delete(name);
  }
  return links;
}

async function resolveProjectFolder(
  root: string,
  relativePath: string,
  sources: ReadonlyMap<string, string>,
): Promise<string> {
  const folder = await userFiles.realpath(join(root, relativePath));
  if (![root, ...sources.values()].some((source) => isWithin(source, folder))) {
    throw new Error('프로젝트 외부 경로에는 접근할 수 없습니다.');
  }
  if ((await userFiles.stat(folder)).kind !== 'folder') throw new Error('폴더 경로가 아닙니다.');
  return folder;
}

async function toProjectPathPage(
  paths: AsyncIterable<ProjectPath>,
  { skip, limit }: { skip: number; limit: number },
): Promise<ProjectPathPage> {
  const entries: ProjectPath[] = [];
  let position = 0;
  for await (const entry of paths) {
    if (position++ < skip) continue;
    if (entries.length === limit) return { entries, next_cursor: `${skip + limit}`, truncated: true };
    entries.push(entry);
  }
  return { entries, next_cursor: null, truncated: false };
}

function parsePageCursor(cursor = ''): number {
  const text = cursor.trim();
  if (!/^\d*$/.test(text)) throw new Error('유효하지 않은 cursor입니다.');
  return Number(text);
}

function parsePageLimit(limit = DEFAULT_LIMIT): number {
  if (!Number.isInteger(limit) || limit < 1) throw new Error('limit은 1 이상의 정수여야 합니다.');
  return Math.min(limit, MAX_LIMIT);
}

function parseListDepth(depth = 1): number {
  if (!Number.isInteger(depth) || depth < 1) throw new Error('depth는 1 이상의 정수여야 합니다.');
  return Math.min(depth, MAX_DEPTH);
}

function normalizeProjectRelativePath(path: string): string {
  const portable = path.replaceAll('\\', '/');
  const segments = portable.split('/').filter((segment) => segment !== '' && segment !== '.');
  if (/^(\/|[a-z]:\/)/i.test(portable) || portable.includes('\0') || segments.includes('..')) {
    throw new Error('유효하지 않은 프로젝트 상대경로입니다.');
  }
  return segments.join('/');
}
