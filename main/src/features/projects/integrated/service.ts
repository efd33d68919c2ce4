import { mkdir } from 'node:fs/promises';
import path from 'node:path';
import { isDeepStrictEqual } from 'node:util';
import type {
  IntegratedProjectCreateResult,
  IntegratedProjectFailure,
  IntegratedProjectListing,
  IntegratedProjectRequest,
} from '#shared/ipc/namespaces/project.ts';
import { areaLog } from '#shared/log/area-log.ts';
import { isWithin } from '../../../core/paths/is-within.ts';
import { isFolder } from '../folders/folder-state.ts';
import { projectNameOf } from '../registry/project-name.ts';
import {
  buildLinkNames,
  createDirectoryLink,
  firstCharacters,
  redirectLink,
  removeIntegratedContainer,
  sanitizeFolderName,
} from './links.ts';
import { findRenamedFolder, markOf } from './renamed-folder.ts';
import type { IntegratedProject, IntegratedProjectStore, IntegratedSource } from './store.ts';

const log = areaLog('INTEGRATED_PROJECT');

const MAX_NAME_LENGTH = 100;

export interface IntegratedProjectServiceOptions {
  storage: IntegratedProjectStore;
  getUserId(): number | undefined;
  /** Contains the folders of all integrated projects. */
  rootDir: string;
  ensureProjectId(folderPath: string): Promise<number>;
  platform?: NodeJS.Platform;
}

export type IntegratedProjectService = ReturnType<typeof createIntegratedProjectService>;

/**
 * Integrated projects combine several folders. Each is a folder of links that is synchronised like any other
 * project; nothing is copied.
 */
export function createIntegratedProjectService(options: IntegratedProjectServiceOptions) {
  const { storage, getUserId, rootDir, ensureProjectId, platform = process.platform } = options;

  /** Only projects whose folder still exists. */
  async function list(): Promise<IntegratedProjectListing[]> {
    const userId = getUserId();
    if (userId === undefined) return [];
    const projects = await Promise.all(
      storage.list(userId).map(async (project) => {
        if (!(await isFolder(project.projectPath))) return null;
        return listingOf(await followRenamedSources(project));
      }),
    );
    return projects.filter((project) => project !== null);
  }

  /** A folder belongs to its projects under its new name, too. */
  async function followRenamedSources(project: IntegratedProject): Promise<IntegratedProject> {
    const sources = await Promise.all(
      project.sources.map(async (source): Promise<IntegratedSource> => {
        const { path: formerPath, linkName, mark } = source;
        if (await isFolder(formerPath)) {
          const present = mark ?? (await markOf(formerPath));
          return present === mark ? source : { ...source, mark: present };
        }
        const sourcePath = mark && (await findRenamedFolder(formerPath, mark));
        if (!sourcePath) return source;
        try {
          await redirectLink(sourcePath, path.join(project.projectPath, linkName), platform);
          return { ...source, path: sourcePath };
        } catch (error) {
          log.warn('원본 폴더 링크 갱신 실패', { formerPath, sourcePath }, error);
          return source;
        }
      }),
    );
    if (isDeepStrictEqual(sources, project.sources)) return project;
    const { id: _id, ...stored } = { ...project, sources };
    return storage.insert(stored);
  }

  /** Never throws; problems are part of the answer. */
  async function create(request: IntegratedProjectRequest): Promise<IntegratedProjectCreateResult> {
    const userId = getUserId();
    if (userId === undefined) return refuse('createFailed');
    const sourcePaths = [...new Set(request.sourcePaths.map((sourcePath) => path.resolve(sourcePath)))];
    if (sourcePaths.length < 2) return refuse('tooFewSources');
    for (const sourcePath of sourcePaths) {
      if (isIntegrated(sourcePath)) return refuse('integratedSource');
      if (!(await isFolder(sourcePath))) return refuse('sourceUnavailable');
    }

    const name = nameOf(request.name, sourcePaths);
    const containerDir = path.join(rootDir, newContainerName());
    const projectPath = path.join(containerDir, sanitizeFolderName(name));
    const sources = await Promise.all(
      buildLinkNames(sourcePaths).map(async (source) => ({ ...source, mark: await markOf(source.path) })),
    );
    try {
      await createLinks(projectPath, sources);
    } catch (error) {
      log.error('원본 폴더 링크 생성 실패', { projectPath }, error);
      await removeIntegratedContainer(containerDir);
      return refuse('linkFailed');
    }
    try {
      const projectId = await ensureProjectId(projectPath);
      if (getUserId() !== userId) throw new Error('The user changed');
      storage.insert({ projectId, userId, name, projectPath, sources, createdAt: Date.now() });
      return { ok: true, projectPath, projectId };
    } catch (error) {
      log.error('서버 프로젝트 생성 실패', { projectPath }, error);
      await removeIntegratedContainer(containerDir);
      return refuse('createFailed');
    }
  }

  /** The source folders of an integrated project; null for other projects. */
  function resolveScopeFolders(projectId: number): string[] | null {
    const userId = getUserId();
    const project = userId === undefined ? null : storage.findByProjectId(projectId, userId);
    return project?.sources.map(({ linkName }) => linkName) ?? null;
  }

  function findByProjectPath(projectPath: string): IntegratedProject | null {
    const userId = getUserId();
    if (userId === undefined) return null;
    const wantedPath = path.resolve(projectPath);
    return storage.list(userId).find((project) => path.resolve(project.projectPath) === wantedPath) ?? null;
  }

  /** Integrated projects can't be nested: their links could form a cycle. */
  function isIntegrated(folderPath: string): boolean {
    return isWithin(rootDir, folderPath) || findByProjectPath(folderPath) !== null;
  }

  async function createLinks(projectPath: string, sources: readonly IntegratedSource[]): Promise<void> {
    await mkdir(projectPath, { recursive: true });
    for (const { path: sourcePath, linkName } of sources) {
      await createDirectoryLink(sourcePath, path.join(projectPath, linkName), platform);
    }
  }

  return { list, create, resolveScopeFolders, findByProjectPath };
}

async function listingOf({
  projectId,
  projectPath,
  name,
  sources,
}: IntegratedProject): Promise<IntegratedProjectListing> {
  const listed = sources.map(async ({ path: sourcePath }) => ({
    path: sourcePath,
    isAvailable: await isFolder(sourcePath),
  }));
  return { projectId, projectPath, name, sources: await Promise.all(listed) };
}

function refuse(reason: IntegratedProjectFailure): IntegratedProjectCreateResult {
  return { ok: false, reason };
}

function nameOf(wantedName: string, sourcePaths: readonly string[]): string {
  const name = wantedName.trim().replace(/\s+/g, ' ');
  const defaultName = sourcePaths.map((sourcePath) => projectNameOf(sourcePath)).join('+');
  return firstCharacters(name || defaultName, MAX_NAME_LENGTH);
}

function newContainerName(): string {
  return `${Date.now().toString(36)}-${Math.random().toString(36).slice(2, 8)}`;
}
