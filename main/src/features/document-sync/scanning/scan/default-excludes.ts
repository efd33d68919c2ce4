const SYSTEM_NAMES = [
  '$RECYCLE.BIN',
  '$Recycle.Bin',
  'Recycle.Bin',
  'System Volume Information',
  '.Spotlight-V100',
  '.fseventsd',
  '.Trashes',
  '@eaDir',
  '@Recycle',
  '#recycle',
  '#snapshot',
  'node_modules',
  '.git',
  '.hg',
  '.svn',
  '.cache',
  '__MACOSX',
  'DerivedData',
];

/** Lock files, and what systems, network drives and tools keep for themselves. */
export const DEFAULT_SCAN_EXCLUDES: readonly string[] = [
  '~$*',
  '**/~$*',
  '._*',
  '**/._*',
  ...SYSTEM_NAMES.flatMap((name) => [name, `${name}/**`, `**/${name}`, `**/${name}/**`]),
];
