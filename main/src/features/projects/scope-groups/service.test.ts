import { DatabaseSync } from 'node:sqlite';
import { beforeEach, expect, test, vi } from 'vitest';
import type { NewScopeGroup } from '#shared/ipc/namespaces/scope-group.ts';
import { createScopeGroupRepo } from './repository.ts';
import { createScopeGroupService, type ScopeGroupService } from './service.ts';

const [PROJECT, OTHER_PROJECT] = [7, 8];

let db: DatabaseSync;
let auth: { userId: number | undefined };
let service: ScopeGroupService;
const load = vi.fn(async () => ({ entries: [] }));

beforeEach(() => {
  db = new DatabaseSync(':memory:');
  auth = { userId: 1 };
  const storage = createScopeGroupRepo({ db });
  service = createScopeGroupService({ storage, auth, scopeSelectionFileEntriesLoader: { load } });
});

const create = (group: Partial<NewScopeGroup> = {}) =>
  service.createGroup({
    projectId: PROJECT,
    name: '',
    defaultNamePrefix: ' Group ',
    selectedTargets: { folders: ['a'] },
    selectedDocumentCount: 3,
    ...group,
  });

test('a group without a name gets the first unused number', () => {
  const groups = [create(), create({ name: ' Group 3 ' }), create(), create()];
  expect(groups.map(({ name }) => name)).toEqual(['Group 1', 'Group 3', 'Group 2', 'Group 4']);
  expect(create({ name: 'Group 1' }).name).toBe('Group 1');
  expect(service.listGroups(PROJECT)).toHaveLength(5);
  expect(() => create({ defaultNamePrefix: ' ' })).toThrow(
    expect.objectContaining({ code: ['ScopeGroup', 'DefaultNamePrefixMissing'] }),
  );
});

test('the newest group is active until another is selected or it is deleted', () => {
  const [first, second] = [create(), create()];
  const other = create({ projectId: OTHER_PROJECT });
  expect(service.getActiveGroupId(PROJECT)).toBe(second.id);
  service.setActiveGroupId(PROJECT, first.id);
  service.updateGroup({ ...second, name: 'Renamed' });
  service.deleteGroup(PROJECT, second.id);
  service.deleteGroup(PROJECT, other.id);
  expect(service.getActiveGroupId(PROJECT)).toBe(first.id);
  service.deleteGroup(PROJECT, first.id);
  expect(service.getActiveGroupId(PROJECT)).toBeNull();
  service.setActiveGroupId(PROJECT, other.id);
  expect(service.getActiveGroupId(PROJECT)).toBeNull();
  expect(service.getActiveGroupId(OTHER_PROJECT)).toBe(other.id);
});

test('updating only the count keeps concurrent edits of other windows', () => {
  const { id, createdAt } = create();
  service.updateGroup({
    id,
    projectId: PROJECT,
    name: 'Plans',
    selectedTargets: { folders: ['b'] },
    selectedDocumentCount: 3,
  });
  service.updateGroup({ id, projectId: PROJECT, selectedDocumentCount: 4 });
  expect(service.listGroups(PROJECT)).toEqual([
    {
      id,
      projectId: PROJECT,
      name: 'Plans',
      selectedTargets: { folders: ['b'] },
      selectedDocumentCount: 4,
      createdAt,
      updatedAt: expect.any(Number),
    },
  ]);
  const elsewhere = { id, projectId: OTHER_PROJECT, selectedDocumentCount: 4 };
  expect(() => service.updateGroup(elsewhere)).toThrow(
    expect.objectContaining({ code: ['ScopeGroup', 'GroupNotFound'] }),
  );
});

test('invalid targets are skipped', () => {
  const { id, selectedTargets } = create({ selectedTargets: { folders: ['a', 3, null] as string[] } });
  expect(selectedTargets).toEqual({ folders: ['a'] });
  for (const text of ['{', 'null', '{"folders":"a"}']) {
    db.prepare('UPDATE scope_group SET selected_targets = ? WHERE id = ?').run(text, id);
    expect(service.listGroups(PROJECT)[0]?.selectedTargets, text).toEqual({ folders: [] });
  }
});

test('groups belong to their user', () => {
  const { id } = create();
  auth.userId = 2;
  expect(service.listGroups(PROJECT)).toEqual([]);
  service.deleteGroup(PROJECT, id);
  auth.userId = undefined;
  expect(() => service.listGroups(PROJECT)).toThrow(
    expect.objectContaining({ code: ['ScopeGroup', 'UserIdMissing'] }),
  );
  auth.userId = 1;
  expect(service.getActiveGroupId(PROJECT)).toBe(id);
});

test('offers the folders of the project', async () => {
  await service.loadScopeSelectionFileEntries('/docs');
  expect(load).toHaveBeenCalledWith('/docs', { forceRefresh: false });
  await expect(service.loadScopeSelectionFileEntries('')).rejects.toMatchObject({
    code: ['ScopeGroup', 'ProjectPathMissing'],
  });
});
