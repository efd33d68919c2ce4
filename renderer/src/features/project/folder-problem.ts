import type { FolderState } from '#shared/ipc/namespaces/project.ts';

/** What people are told of a folder that is not as it should be. */
export const folderProblems = {
  missing: { title: 'errors:folderNotFoundTitle', description: 'errors:folderNotFoundDescription' },
  unreadable: {
    title: 'errors:folderPermissionDenied',
    description: 'errors:folderPermissionDeniedDescription',
  },
  silent: { title: 'errors:folderSilentTitle', description: 'errors:folderSilentDescription' },
} as const satisfies Record<Exclude<FolderState, 'readable'>, object>;
