/** What the streams of a binary Hangul document consist of. */
export interface DataRecord {
  tag: number;
  /** How deep it lies in others. */
  level: number;
  data: Buffer;
}

export function* recordsIn(data: Buffer): Generator<DataRecord> {
  for (let position = 0; position + 4 <= data.length; ) {
    const head = data.readUInt32LE(position);
    position += 4;
    let size = head >>> 20;
    if (size === 0xfff) {
      size = data.readUInt32LE(position);
      position += 4;
    }
    yield { tag: head & 0x3ff, level: (head >>> 10) & 0x3ff, data: data.subarray(position, position + size) };
    position += size;
  }
}
