import { readSync } from 'node:fs';
import type { DialogAnswer, DialogQuestion } from './dialog-question.ts';

/** Asks in the terminal; an empty line cancels. */
export function askOnConsole(question: DialogQuestion): DialogAnswer {
  const { kind, title, message, detail, buttons, defaultPath } = question;
  if (kind === 'error' || !process.stdin.isTTY || !process.stdout.isTTY) return {};
  console.log(['', title, message, detail].filter(Boolean).join('\n'));
  if (buttons.length === 0) {
    const path = readLine(`Path${defaultPath && ` (such as ${defaultPath})`}: `);
    return path ? { paths: [path] } : {};
  }
  const choices = buttons.map((label, index) => `${index + 1} ${label}`).join(', ');
  return { button: buttons[Number(readLine(`${choices}: `)) - 1] };
}

/** Blocks until a line is entered, like a modal dialog. */
function readLine(prompt: string): string {
  process.stdout.write(prompt);
  const buffer = Buffer.alloc(4096);
  try {
    return buffer.toString('utf8', 0, readSync(0, buffer)).trim();
  } catch {
    return '';
  }
}
