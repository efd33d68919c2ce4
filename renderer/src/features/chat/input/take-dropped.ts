/*
 * Sorts a drop into attachments and tags. An entry dragged from the file tree comes first, and the
 * drop's file list is then not read.
 */
import type { Composer } from '#renderer/features/composer/composer.ts';
import { tagPaths } from '#renderer/features/composer/tag-paths.ts';
import { getInternalFileTreeDragData } from '#renderer/features/project/file-tree-drag.ts';
import { attachImages, imageTypes } from './attach-images.ts';

/** Handles what was dropped on a question field: pictures are attached, and files of the project are tagged. */
export function takeDropped(composer: Composer, data: DataTransfer): void {
  const fromTree = getInternalFileTreeDragData(data);
  if (fromTree) tagPaths([fromTree.path], composer);
  else takeFiles(composer, [...data.files]);
}

function takeFiles(composer: Composer, files: readonly File[]): void {
  const images = files.filter(({ type }) => imageTypes.includes(type));
  if (images.length > 0) attachImages(composer, images);
  // Images of a type that imageTypes lacks end up here too. One listed image dropped with two
  // other files gives one attachImages call and one tagPaths call with two paths.
  const others = files.filter((file) => !images.includes(file));
  if (others.length > 0)
    tagPaths(
      others.map((file) => window.files.getPath(file)),
      composer,
    );
}
