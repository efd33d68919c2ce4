import { readFile, stat, writeFile as write } from 'node:fs/promises';
import { join } from 'node:path';
import type { Block } from '../../processing/markup-blocks.ts';
import { readWebBlocks } from '../../processing/readers/web-page.ts';
import type { Content } from './content.ts';
import { artifactFiles, type FileFormat } from './formats.ts';
import { makePreview, type PreviewDetails } from './preview.ts';
import { readSource, type Source } from './source-blocks.ts';
import { toTable } from './table.ts';
import { toHtmlBlocks } from './web-page.ts';
import { writeFile } from './write-file.ts';

export interface FileOrder {
  title: string;
  format: FileFormat;
  /** The folder of an artifact whose content comes first. */
  earlier?: string;
  sources: Source[];
  /** Where the files are written. */
  folder: string;
}

/** Answers the size of the file. */
export async function makeFile({ title, format, earlier, sources, folder }: FileOrder): Promise<number> {
  const earlierBlocks = earlier ? (await readContent(earlier)).blocks : [];
  const isTable = format === 'csv' || format === 'xlsx' || format === 'png';
  const parts = [earlierBlocks, await readSources(sources, !isTable)].filter(({ length }) => length > 0);
  // Of texts and tables together only the tables would count.
  const isJoined = isTable && parts.length > 1;
  const blocks = isJoined
    ? parts.map((part): Block => ({ kind: 'table', rows: toTable(part) }))
    : parts.flat();
  const content = { title, blocks };
  await write(join(folder, artifactFiles.content), JSON.stringify(content));
  await writeFile(content, format, join(folder, artifactFiles.file));
  return (await stat(join(folder, artifactFiles.file))).size;
}

export type TextOrder = Pick<FileOrder, 'title' | 'sources'>;

/** The cited parts of the documents under a title, as blocks of HTML. */
export async function readAsHtml({ title, sources }: TextOrder): Promise<string[]> {
  return toHtmlBlocks({ title, blocks: await readSources(sources, false) }).map(String);
}

export interface HtmlOrder {
  html: string;
  format: FileFormat;
  path: string;
}

/** Writes a text that is there already as a file. */
export function convertHtml({ html, format, path }: HtmlOrder): Promise<void> {
  const [first, ...others] = readWebBlocks(html);
  const title = first?.kind === 'heading' ? first.text : '';
  return writeFile({ title, blocks: title || !first ? others : [first, ...others] }, format, path);
}

/** What several citations lead to comes once. */
async function readSources(sources: readonly Source[], isWhole: boolean): Promise<Block[]> {
  const parts = new Map<string, { name: string; blocks: Block[] }>();
  for (const source of sources) {
    const { path, filename: name } = source.file;
    const blocks = await readSource(source, isWhole);
    parts.set(JSON.stringify([path, blocks]), { name, blocks });
  }
  return [...parts.values()].flatMap(({ name, blocks }): Block[] =>
    parts.size > 1 ? [{ kind: 'heading', text: name }, ...blocks] : blocks,
  );
}

export interface PreviewOrder {
  format: FileFormat;
  /** Where the artifact lies. */
  artifact: string;
  path: string;
}

export async function preview({ format, artifact, path }: PreviewOrder): Promise<PreviewDetails> {
  return makePreview(await readContent(artifact), format, path);
}

async function readContent(folder: string): Promise<Content> {
  return JSON.parse(await readFile(join(folder, artifactFiles.content), 'utf8'));
}
