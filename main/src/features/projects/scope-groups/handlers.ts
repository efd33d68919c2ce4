import { scopeGroup } from '#shared/ipc/namespaces/scope-group.ts';
import { bindIpcHandlers, type IpcHandlerSet } from '../../../core/ipc/bind-handlers.ts';
import type { ScopeGroupService } from './service.ts';

export function createScopeGroupHandlers(service: ScopeGroupService): IpcHandlerSet {
  return bindIpcHandlers(scopeGroup, {
    listGroups: (_event, projectId) => service.listGroups(projectId),
    createGroup: (_event, group) => service.createGroup(group),
    updateGroup: (_event, change) => service.updateGroup(change),
    deleteGroup: (_event, projectId, groupId) => service.deleteGroup(projectId, groupId),
    getActiveGroupId: (_event, projectId) => service.getActiveGroupId(projectId),
    setActiveGroupId: (_event, projectId, groupId) => service.setActiveGroupId(projectId, groupId),
    loadScopeSelectionFileEntries: (_event, projectPath, options) =>
      service.loadScopeSelectionFileEntries(projectPath, options),
  });
}
