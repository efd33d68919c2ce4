import { extname, isAbsolute, join, relative, sep } from 'node:path';
import { normalizePreviewUrl } from '#shared/code/preview-address.ts';
import { isWithin } from '../../../core/paths/is-within.ts';
import { userFiles } from '../../../core/user-files/user-files.ts';

const contentTypes: Record<string, string> = {
  '.html': 'text/html; charset=utf-8',
  '.htm': 'text/html; charset=utf-8',
  '.js': 'text/javascript; charset=utf-8',
  '.mjs': 'text/javascript; charset=utf-8',
  '.css': 'text/css; charset=utf-8',
  '.json': 'application/json; charset=utf-8',
  '.map': 'application/json; charset=utf-8',
  '.svg': 'image/svg+xml',
  '.png': 'image/png',
  '.jpg': 'image/jpeg',
  '.jpeg': 'image/jpeg',
  '.gif': 'image/gif',
  '.webp': 'image/webp',
  '.ico': 'image/x-icon',
  '.woff': 'font/woff',
  '.woff2': 'font/woff2',
  '.ttf': 'font/ttf',
  '.txt': 'text/plain; charset=utf-8',
  '.wasm': 'application/wasm',
};

export function contentTypeOf(file: string): string {
  return contentTypes[extname(file).toLowerCase()] ?? 'application/octet-stream';
}

export interface PreviewFile {
  /** The real path of the file. */
  file: string;
  /** Whether the requested path was a folder, and this is its `index.html`. */
  isFolder: boolean;
}

/**
 * Finds the file for a path in the preview. Undefined if it is missing, outside of the folder or hidden: hidden files
 * often have passwords and settings.
 */
export async function resolvePreviewFile(root: string, urlPath: string): Promise<PreviewFile | undefined> {
  const segments = decode(urlPath)?.split(/[/\\]/).filter(Boolean);
  if (!segments || segments.some(isHidden)) return undefined;
  try {
    const realRoot = await userFiles.realpath(root);
    let file = await userFiles.realpath(join(root, ...segments));
    const isFolder = (await userFiles.stat(file)).kind === 'folder';
    if (isFolder) file = await userFiles.realpath(join(file, 'index.html'));
    const isFile = (await userFiles.stat(file)).kind === 'file';
    // Checks the real path too, because a link may lead to a hidden file or out of the folder.
    const isShown = isWithin(realRoot, file) && !relative(realRoot, file).split(sep).some(isHidden);
    return isFile && isShown ? { file, isFolder } : undefined;
  } catch {
    return undefined;
  }
}

/** The address for what the agent asks to show: a file, a port or a local address. Undefined for anything else. */
export async function resolvePreviewTarget(
  root: string,
  base: string,
  text: string,
): Promise<string | undefined> {
  const target = text.trim();
  if (/^(\d{2,5}|[a-z][a-z\d+.-]*:\/\/.*|(localhost|127\.0\.0\.1)([:/].*)?|)$/is.test(target)) {
    return normalizePreviewUrl(target, base) ?? undefined;
  }
  const realRoot = await userFiles.realpath(root).catch(() => root);
  const folder = [realRoot, root].find((each) => isAbsolute(target) && isWithin(each, target));
  const path = folder === undefined ? target.replace(/^[/\\]+/, '') : relative(folder, target);
  const urlPath = path.split(/[/\\]/).map(encodeURIComponent).join('/');
  const found = await resolvePreviewFile(root, `/${urlPath}`);
  if (!found) return undefined;
  return new URL(found.isFolder ? withSlash(urlPath) : urlPath, base).href;
}

/** Adds the slash at the end of a folder's path, without which relative links in its page would be resolved wrongly. */
export function withSlash(urlPath: string): string {
  return urlPath.replace(/\/*$/, '/');
}

function isHidden(name: string): boolean {
  return name.startsWith('.');
}

function decode(urlPath: string): string | undefined {
  try {
    return decodeURIComponent(urlPath);
  } catch {
    return undefined;
  }
}
