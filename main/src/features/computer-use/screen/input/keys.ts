import type { ComputerPlatform } from '#shared/computer-use/apps.ts';
import { isPasteOrTextKey } from '../../access/shortcuts.ts';
import type { KeyCombo } from '../../format/key-combos.ts';

const editingCombos = [
  ...['cmd+x', 'cmd+z', 'cmd+shift+z', 'ctrl+x', 'ctrl+z', 'ctrl+y'],
  // macOS: delete the character before or after the cursor, or the rest of the line.
  ...['ctrl+h', 'ctrl+d', 'ctrl+k'],
];
const removingKeys = ['delete', 'backspace', 'forwarddelete'];
const spacingKeys = ['return', 'tab'];

const macSymbols = new Map([
  ['cmd', '⌘'],
  ['shift', '⇧'],
  ['option', '⌥'],
  ['ctrl', '⌃'],
  ['delete', '⌫'],
  ['backspace', '⌫'],
]);

/** Includes the space key, and the characters that are typed with the option key on macOS. */
export function entersText(combo: KeyCombo): boolean {
  const isCharacter = [...combo.key].length === 1 || combo.key === 'space';
  return isPasteOrTextKey(combo) || (isCharacter && isTypedPlainly(combo));
}

/** Whether the combination changes the document with the focus. */
export function editsDocument(combo: KeyCombo): boolean {
  const addsSpace = spacingKeys.includes(combo.key) && isTypedPlainly(combo);
  const removes = removingKeys.includes(combo.key) || editingCombos.includes(combo.combo);
  return entersText(combo) || addsSpace || removes;
}

/** The notation that users of the platform know: ⌘⇧S or Ctrl+Shift+S. */
export function displayKeyCombo(platform: ComputerPlatform, { key, mods }: KeyCombo): string {
  const parts = key ? [...mods, key] : mods;
  if (platform === 'mac') return parts.map((part) => macSymbols.get(part) ?? part.toUpperCase()).join('');
  return parts.map((part) => part.charAt(0).toUpperCase() + part.slice(1)).join('+');
}

function isTypedPlainly({ mods }: KeyCombo): boolean {
  return mods.every((modifier) => modifier === 'shift' || modifier === 'option');
}
