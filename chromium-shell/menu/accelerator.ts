import type { Input } from 'electron';

const MODIFIERS: Record<string, 'control' | 'shift' | 'alt' | 'meta'> = {
  command: 'meta',
  cmd: 'meta',
  super: 'meta',
  meta: 'meta',
  control: 'control',
  ctrl: 'control',
  commandorcontrol: process.platform === 'darwin' ? 'meta' : 'control',
  cmdorctrl: process.platform === 'darwin' ? 'meta' : 'control',
  alt: 'alt',
  option: 'alt',
  shift: 'shift',
};

const CODES: Record<string, string> = {
  '=': 'Equal',
  '-': 'Minus',
  ',': 'Comma',
  '.': 'Period',
  '/': 'Slash',
  '\\': 'Backslash',
  '[': 'BracketLeft',
  ']': 'BracketRight',
  '`': 'Backquote',
  PLUS: 'Equal',
  ESC: 'Escape',
  RETURN: 'Enter',
};

/** Whether the physical keys match an accelerator such as `CmdOrCtrl+Shift+O`. */
export function matchesAccelerator(accelerator: string, input: Input): boolean {
  const parts = accelerator.split('+');
  const key = parts.pop() ?? '';
  const wanted = new Set(parts.map((part) => MODIFIERS[part.toLowerCase()]));
  const modifiers = ['control', 'shift', 'alt', 'meta'] as const;
  return (
    codeOf(key) === input.code.toUpperCase() && modifiers.every((name) => wanted.has(name) === input[name])
  );
}

function codeOf(key: string): string {
  const name = key.toUpperCase();
  if (/^[A-Z]$/.test(name)) return `KEY${name}`;
  if (/^\d$/.test(name)) return `DIGIT${name}`;
  return (CODES[name] ?? name).toUpperCase();
}
