/** Text as Korean spreadsheets save it by default (CP949), which Node.js reads but does not write. */
export function encodeKorean(text: string): Buffer {
  return Buffer.concat(Array.from(text, (character) => codes.get(character) ?? Buffer.from(character)));
}

const codes = new Map<string, Buffer>();
const decoder = new TextDecoder('euc-kr');
for (let first = 0x81; first <= 0xfe; first++) {
  for (let second = 0x41; second <= 0xfe; second++) {
    const code = Buffer.from([first, second]);
    const character = decoder.decode(code);
    if ([...character].length === 1 && character !== '\ufffd') codes.set(character, code);
  }
}
