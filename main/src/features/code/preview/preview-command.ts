import { chmod, mkdir, rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { agentInstructions } from './agent-instructions.ts';
import type { PreviewServer } from './preview-servers.ts';

export interface PreviewCommand {
  binDir: string;
  env: { TORVAN_PREVIEW_CONTROL: string; TORVAN_PREVIEW_TOKEN: string };
}

export interface PreviewCommandOptions {
  sandboxed: boolean;
  platform?: NodeJS.Platform;
}

/** Installs a command with which the agent can show pages, and the instructions that mention it. */
export async function installPreviewCommand(
  home: string,
  { controlUrl, token }: Pick<PreviewServer, 'controlUrl' | 'token'>,
  { sandboxed, platform = process.platform }: PreviewCommandOptions,
): Promise<PreviewCommand> {
  const binDir = join(home, 'bin');
  const settings = join(home, 'config', 'opencode');
  // Comes first in the search path, and the agent's commands can write there.
  await rm(binDir, { recursive: true, force: true });
  await Promise.all([binDir, settings].map((folder) => mkdir(folder, { recursive: true })));
  const command = join(binDir, 'torvan-preview');
  await writeFile(command, shellScript(platform === 'win32' ? 'curl' : '/usr/bin/curl'));
  await chmod(command, 0o755);
  if (platform === 'win32') {
    await writeFile(`${command}.cmd`, CMD_SCRIPT);
    await writeFile(`${command}.ps1`, POWERSHELL_SCRIPT);
  }
  await writeFile(join(settings, 'AGENTS.md'), agentInstructions({ sandboxed }));
  return { binDir, env: { TORVAN_PREVIEW_CONTROL: controlUrl, TORVAN_PREVIEW_TOKEN: token } };
}

// `--data-raw`, because `--data-binary` would send the content of a file if the target begins with "@".
const shellScript = (curl: string) => `#!/bin/sh
# Torvan Code: 앱 안 미리보기 패널에 페이지를 연다.
exec ${curl} -sS --max-time 20 -X POST -H "x-torvan-token: $TORVAN_PREVIEW_TOKEN" --data-raw "\${1:-}" "$TORVAN_PREVIEW_CONTROL"
`;

const CMD_SCRIPT = [
  '@echo off',
  'rem Torvan Code: open a page in the in-app preview panel.',
  '"%SystemRoot%\\System32\\curl.exe" -sS --max-time 20 -X POST -H "x-torvan-token: %TORVAN_PREVIEW_TOKEN%" --data-raw "%~1" "%TORVAN_PREVIEW_CONTROL%"',
  '',
].join('\r\n');

// PowerShell prefers it to the other one, to which it would pass `R&D.html` without quotes: the name of a file, and then a
// command. An empty argument would get lost on the way to a program.
const POWERSHELL_SCRIPT = [
  '# Torvan Code: open a page in the in-app preview panel.',
  "$target = if ($args) { '--data-raw', [string]$args[0] }",
  '& "$env:SystemRoot\\System32\\curl.exe" -sS --max-time 20 -X POST -H "x-torvan-token: $env:TORVAN_PREVIEW_TOKEN" @target $env:TORVAN_PREVIEW_CONTROL',
  'exit $LASTEXITCODE',
  '',
].join('\r\n');
