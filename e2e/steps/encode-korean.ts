/** As Korean editors saved texts before UTF-8. */
export function encodeKorean(text: string): Buffer {
  const codes = new Map<string, [number, number]>();
  const decoder = new TextDecoder('euc-kr');
  for (let lead = 0xa1; lead <= 0xfe; lead++) {
    for (let trail = 0xa1; trail <= 0xfe; trail++) {
      codes.set(decoder.decode(Buffer.from([lead, trail])), [lead, trail]);
    }
  }
  return Buffer.from(
    [...text].flatMap((character) => codes.get(character) ?? [character.codePointAt(0) ?? 0]),
  );
}
