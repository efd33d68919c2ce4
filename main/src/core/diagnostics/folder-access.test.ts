/*
 * Checks how folder paths are classified and which log records result. The platform is passed in,
 * so Windows and macOS rules are both tested on any machine, while the logging test uses a real
 * temporary folder and replaces only the logger.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { inspectFolderAccess, logFolderAccessFailed, logFolderRootAccess } from './folder-access.ts';
import { diagnosticsLogger } from './logger.ts';

test.each([
  ['d:\\Docs\\2025', 'win32', { pathKind: 'drive_letter', driveLetter: 'D', rootPath: 'd:\\' }],
  ['\\\\files\\team\\a', 'darwin', { pathKind: 'unc', driveLetter: null, rootPath: '\\\\files\\team\\' }],
  ['/Users/kim', 'darwin', { pathKind: 'absolute', rootPath: '/' }],
  ['Docs', 'win32', { pathKind: 'relative', rootPath: null, rootStatus: 'missing_path', rootError: null }],
  ['', 'darwin', { rootPath: null, folderStatus: 'missing_path', folderReadable: false }],
] as const)('%s on %s', async (folderPath, platform, expected) => {
  // Compares just the listed fields, since whether drives and shares are readable depends on the
  // machine.
  expect(await inspectFolderAccess({ folderPath, source: 'folder_drop' }, platform)).toMatchObject(expected);
});

test('readable folders are logged as info, missing ones as warnings grouped by status', async () => {
  const log = vi.spyOn(diagnosticsLogger, 'log').mockImplementation(() => {});
  const folderPath = mkdtempSync(join(tmpdir(), 'folder-access-'));
  await logFolderRootAccess({ folderPath, source: 'doc_sync_start', projectId: 7 });
  // Removing the folder makes the second check fail with ENOENT, which becomes the status
  // "not_found" in the fingerprint.
  rmSync(folderPath, { recursive: true });
  await logFolderRootAccess({ folderPath, source: 'project_mapped' });
  logFolderAccessFailed(folderPath);
  expect(log.mock.calls.map(([record]) => [record.level, record.fingerprint])).toEqual([
    ['info', undefined],
    ['warn', 'folder_open.root_access.not_found'],
    ['warn', 'folder_open.access_failed.unknown'],
  ]);
  // A question without a project is logged with `null`.
  expect(log.mock.calls[1]?.[0].payload).toMatchObject({ projectId: null, folderError: { code: 'ENOENT' } });
});
