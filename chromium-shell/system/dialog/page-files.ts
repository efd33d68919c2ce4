import { readdir, readFile } from 'node:fs/promises';
import { stripTypeScriptTypes } from 'node:module';
import path from 'node:path';

interface PageFile {
  content: string;
  mediaType: string;
}

const folder = path.join(import.meta.dirname, 'page');

const MEDIA_TYPES: Record<string, string> = {
  '.html': 'text/html',
  '.css': 'text/css',
  '.ts': 'text/javascript',
};

/** The files of the dialog page by name, compiled for the browser. */
export async function readPageFiles(): Promise<Map<string, PageFile>> {
  const names = await readdir(folder);
  const files = names.map(async (name): Promise<[string, PageFile]> => {
    const text = await readFile(path.join(folder, name), 'utf8');
    const content = name.endsWith('.ts') ? stripTypeScriptTypes(text) : text;
    return [name, { content, mediaType: MEDIA_TYPES[path.extname(name)] ?? 'text/plain' }];
  });
  return new Map(await Promise.all(files));
}
