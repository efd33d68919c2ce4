import { extname } from 'node:path';
import type { FileProblem } from '#shared/ipc/namespaces/doc-sync.ts';
import { userFiles } from '../../../core/user-files/user-files.ts';
import { findProjectFile } from './text-file.ts';

const PART = 64 * 1024;
const ZIP = 'PK\x03\x04';
const ZIP_END = 'PK\x05\x06';
const COMPOUND_FILE = '\xd0\xcf\x11\xe0';
const HEADER_SIZE = 512;
const ENTRY_SIZE = 128;
/** Where an entry names the first sector of its stream. */
const START_SECTOR = 116;

/** How the files with these endings begin. */
const beginnings: readonly (readonly [endings: RegExp, beginning: string])[] = [
  [/^\.pdf$/, '%PDF-'],
  [/^\.(doc|xls|ppt|hwp)$/, COMPOUND_FILE],
  [/^\.(docx|pptx|xlsx|xlsm|xlsb|hwpx|odt|ods|odp)$/, ZIP],
  [/^\.png$/, '\x89PNG'],
  [/^\.jpe?g$/, '\xff\xd8'],
];

/**
 * Why a document could not be read, as far as the beginning and the end of its file tell. The service only says that
 * it failed.
 */
export async function findFileProblem(projectPath: string, path: string): Promise<FileProblem | null> {
  const file = await findProjectFile(projectPath, path);
  const { bytes, status } = await userFiles.readPart(file, 0, PART);
  const start = Buffer.from(bytes);
  const end = (await readBytes(file, Math.max(0, status.size - PART))).toString('latin1');
  const text = start.toString('latin1');

  if (text.startsWith(COMPOUND_FILE) && (await isLockedCompoundFile(file, start))) return 'PasswordProtected';
  if (text.includes('%PDF-') && (text + end).includes('/Encrypt')) return 'PasswordProtected';

  const beginning = beginnings.find(([endings]) => endings.test(extname(file).toLowerCase()))?.[1];
  if (!beginning) return null;
  const isWhole = text.slice(0, 1024).includes(beginning) && (beginning !== ZIP || end.includes(ZIP_END));
  return isWhole ? null : 'DamagedFile';
}

async function readBytes(file: string, position: number): Promise<Buffer> {
  const { bytes } = await userFiles.readPart(file, position, PART);
  return Buffer.from(bytes);
}

/** Office documents are locked as a whole; older ones say so at the beginning of the stream that holds the text. */
async function isLockedCompoundFile(file: string, header: Buffer): Promise<boolean> {
  if (header.length < HEADER_SIZE) return false;
  const sectorSize = 2 ** Math.min(header.readUInt16LE(30), 12);
  const readSector = (sector: number) => readBytes(file, (sector + 1) * sectorSize);
  const directory = await readSector(header.readUInt32LE(48));
  if (entryOf(directory, 'EncryptedPackage')) return true;

  const hangul = entryOf(directory, 'FileHeader');
  if (hangul) {
    // So short a stream lies with others in that of the first entry.
    const short = await readSector(directory.readUInt32LE(START_SECTOR));
    const flags = short[hangul.readUInt32LE(START_SECTOR) * 64 + 36] ?? 0;
    return (flags & 0b110) !== 0;
  }
  const document = entryOf(directory, 'WordDocument');
  const workbook = entryOf(directory, 'Workbook');
  const entry = document ?? workbook;
  if (!entry) return false;
  const stream = await readSector(entry.readUInt32LE(START_SECTOR));
  if (stream.length < 512) return false;
  if (document) return (stream.readUInt16LE(10) & 0x100) !== 0;
  // Its second record would tell how it was locked.
  return stream.readUInt16LE(4 + (stream.readUInt16LE(2) & 0xff)) === 0x2f;
}

/** What the directory of a compound file says of a stream. */
function entryOf(directory: Buffer, name: string): Buffer | undefined {
  const start = directory.indexOf(Buffer.from(`${name}\0`, 'utf16le'));
  return start >= 0 && start + ENTRY_SIZE <= directory.length
    ? directory.subarray(start, start + ENTRY_SIZE)
    : undefined;
}
