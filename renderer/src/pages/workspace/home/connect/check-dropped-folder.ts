/** Keys of the texts that say why. */
type Refusal = 'folderDropMultiple' | 'folderDropFilesOnly' | 'folderDropUnsupported';

/**
 * Gives either the folder's path or the key of a refusal text. The cheap checks come first: an
 * empty or multiple drop is refused without asking the main process.
 */
export async function checkDroppedFolder(
  files: readonly File[],
): Promise<{ folderPath: string } | { refusal: Refusal }> {
  const [file] = files;
  if (!file || files.length > 1) return { refusal: 'folderDropMultiple' };
  const path = window.files.getPath(file);
  // A dropped file with no path on the disk gives an empty string and counts as unsupported.
  const result = path === '' ? undefined : await window.torvan.project.validateDroppedFolderPath(path);
  if (!result?.ok) return { refusal: 'folderDropUnsupported' };
  if (result.data.valid) return { folderPath: result.data.folderPath };
  return { refusal: result.data.reason === 'notFolder' ? 'folderDropFilesOnly' : 'folderDropUnsupported' };
}
