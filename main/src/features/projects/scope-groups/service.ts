import { AppError } from '#shared/errors/app-error.ts';
import type { FileTreeEntry } from '#shared/ipc/namespaces/doc-sync.ts';
import type {
  NewScopeGroup,
  ScopeGroupChange,
  ScopeGroupRecord,
} from '#shared/ipc/namespaces/scope-group.ts';
import type { SignedInUser } from '../registry/project-service.ts';
import type { ScopeGroupRepo } from './repository.ts';

export interface ScopeGroupServiceOptions {
  storage: ScopeGroupRepo;
  auth: SignedInUser;
  scopeSelectionFileEntriesLoader: {
    load(projectPath: string, options: { forceRefresh: boolean }): Promise<{ entries: FileTreeEntry[] }>;
  };
}

export type ScopeGroupService = ReturnType<typeof createScopeGroupService>;

/** Groups of subfolders that limit which documents a question covers. */
export function createScopeGroupService(options: ScopeGroupServiceOptions) {
  const { storage, auth, scopeSelectionFileEntriesLoader } = options;

  function requireUserId(): number {
    if (auth.userId !== undefined) return auth.userId;
    throw new AppError({
      code: ['ScopeGroup', 'UserIdMissing'],
      message: '[SCOPE_GROUP_SERVICE] 사용자 ID 없음으로 스코프 그룹 처리를 실패했습니다',
    });
  }

  /** Null if the group was deleted or belongs to another project. */
  function existingGroupId(projectId: number, userId: number, groupId: number | null): number | null {
    return groupId !== null && storage.findGroup(projectId, userId, groupId) ? groupId : null;
  }

  return {
    listGroups(projectId: number): ScopeGroupRecord[] {
      return storage.listGroups(projectId, requireUserId());
    },

    /** Also activates the new group. */
    createGroup(input: NewScopeGroup): ScopeGroupRecord {
      const userId = requireUserId();
      const { projectId, selectedTargets, selectedDocumentCount } = input;
      const now = Date.now();
      const group = storage.insertGroup({
        projectId,
        userId,
        name: resolveScopeGroupName(input, storage.listGroups(projectId, userId)),
        selectedTargets,
        selectedDocumentCount,
        createdAt: now,
        updatedAt: now,
      });
      storage.setActiveGroupId(projectId, userId, group.id);
      return group;
    },

    updateGroup(change: ScopeGroupChange): ScopeGroupRecord {
      const userId = requireUserId();
      const { id: groupId, projectId, selectedDocumentCount } = change;
      const current = storage.findGroup(projectId, userId, groupId);
      const updated =
        current &&
        storage.updateGroup({
          projectId,
          userId,
          groupId,
          name: change.name?.trim() || current.name,
          selectedTargets: change.selectedTargets ?? current.selectedTargets,
          selectedDocumentCount,
          updatedAt: Date.now(),
        });
      if (updated) return updated;
      throw new AppError({
        code: ['ScopeGroup', 'GroupNotFound'],
        message: '[SCOPE_GROUP_SERVICE] 수정할 스코프 그룹을 찾지 못했습니다',
        projectId,
        groupId,
      });
    },

    deleteGroup(projectId: number, groupId: number): void {
      storage.deleteGroup(projectId, requireUserId(), groupId);
    },

    getActiveGroupId(projectId: number): number | null {
      const userId = requireUserId();
      const storedId = storage.getActiveGroupId(projectId, userId);
      const groupId = existingGroupId(projectId, userId, storedId);
      if (groupId !== storedId) storage.setActiveGroupId(projectId, userId, groupId);
      return groupId;
    },

    setActiveGroupId(projectId: number, groupId: number | null): void {
      const userId = requireUserId();
      storage.setActiveGroupId(projectId, userId, existingGroupId(projectId, userId, groupId));
    },

    /** The files and folders to choose from. */
    async loadScopeSelectionFileEntries(
      projectPath: string,
      { forceRefresh = false }: { forceRefresh?: boolean } = {},
    ): Promise<{ entries: FileTreeEntry[] }> {
      requireUserId();
      if (projectPath) return scopeSelectionFileEntriesLoader.load(projectPath, { forceRefresh });
      throw new AppError({
        code: ['ScopeGroup', 'ProjectPathMissing'],
        message: '[SCOPE_GROUP_SERVICE] 프로젝트 경로 없음으로 범위 선택 파일 목록을 불러오지 못했습니다',
      });
    },
  };
}

/** The given name, or the prefix with the first unused number. */
function resolveScopeGroupName(
  { name, defaultNamePrefix }: NewScopeGroup,
  groups: readonly ScopeGroupRecord[],
): string {
  if (name.trim()) return name.trim();
  const prefix = defaultNamePrefix.trim();
  if (!prefix) {
    throw new AppError({
      code: ['ScopeGroup', 'DefaultNamePrefixMissing'],
      message: '[SCOPE_GROUP_SERVICE] 기본 스코프 그룹 이름 prefix가 없어 그룹 생성을 실패했습니다',
    });
  }
  const taken = new Set(groups.map((group) => group.name));
  let number = 1;
  while (taken.has(`${prefix} ${number}`)) number++;
  return `${prefix} ${number}`;
}
