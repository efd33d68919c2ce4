import type { WebContents } from 'electron';
import { scopeGroup } from '#shared/ipc/namespaces/scope-group.ts';
import { bindIpcHandlers, type IpcHandlerSet } from '../../../core/ipc/bind-handlers.ts';
import { createSender } from '../../../core/ipc/senders.ts';
import { type ProjectWindowsOptions, windowsOfProject } from '../../../core/windows/project-windows.ts';
import type { ScopeGroupService } from './service.ts';

export function createScopeGroupHandlers(
  service: ScopeGroupService,
  options: ProjectWindowsOptions,
): IpcHandlerSet {
  const tellOthers = (page: WebContents, projectId: number) => {
    const groups = service.listGroups(projectId);
    for (const window of windowsOfProject(projectId, options)) {
      if (window.webContents !== page) createSender(window).scopeGroup.groupsChanged(projectId, groups);
    }
  };
  return bindIpcHandlers(scopeGroup, {
    listGroups: (_event, projectId) => service.listGroups(projectId),
    createGroup({ sender }, group) {
      const created = service.createGroup(group);
      tellOthers(sender, group.projectId);
      return created;
    },
    updateGroup({ sender }, change) {
      const updated = service.updateGroup(change);
      tellOthers(sender, change.projectId);
      return updated;
    },
    deleteGroup({ sender }, projectId, groupId) {
      service.deleteGroup(projectId, groupId);
      tellOthers(sender, projectId);
    },
    getActiveGroupId: (_event, projectId) => service.getActiveGroupId(projectId),
    setActiveGroupId: (_event, projectId, groupId) => service.setActiveGroupId(projectId, groupId),
    loadScopeSelectionFileEntries: (_event, projectPath, options) =>
      service.loadScopeSelectionFileEntries(projectPath, options),
  });
}
