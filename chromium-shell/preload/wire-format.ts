/**
 * Serialises values between a page and the main process like structured cloning: it supports `undefined`,
 * dates, maps, sets, errors and binary data, and rejects functions. Serialised into the page, so it must not
 * refer to anything outside the function.
 */
export function createWireFormat() {
  /** Values without a JSON form are arrays that begin with their type. */
  type Wire = string | number | boolean | null | { [key: string]: Wire } | Wire[];

  const kinds: Record<string, (content: Wire[]) => unknown> = {
    undefined: () => undefined,
    number: ([text]) => Number(text),
    bigint: ([text]) => BigInt(text as string),
    date: ([time]) => new Date(time as number),
    array: (items) => items.map(decode),
    set: (items) => new Set(items.map(decode)),
    map: (entries) => new Map(entries.map((entry) => decode(entry) as [unknown, unknown])),
    error: ([name, message, stack]) =>
      Object.defineProperties(new Error(message as string), {
        name: { value: name },
        stack: { value: stack },
      }),
    binary: ([type, text]) => {
      const { buffer } = fromBase64(text as string);
      const View = (globalThis as unknown as Record<string, new (buffer: ArrayBuffer) => unknown>)[
        type as string
      ];
      return type === 'ArrayBuffer' || !View ? buffer : new View(buffer);
    },
  };

  function decode(wire: Wire): unknown {
    if (wire === null || typeof wire !== 'object') return wire;
    if (Array.isArray(wire)) return kinds[wire[0] as string]?.(wire.slice(1));
    return Object.fromEntries(Object.entries(wire).map(([key, item]) => [key, decode(item)]));
  }

  function encode(value: unknown, parents: readonly unknown[]): Wire {
    if (value === null || typeof value === 'string' || typeof value === 'boolean') return value;
    if (typeof value === 'number') return Number.isFinite(value) ? value : ['number', String(value)];
    if (value === undefined) return ['undefined'];
    if (typeof value === 'bigint') return ['bigint', String(value)];
    if (typeof value !== 'object' || parents.includes(value))
      throw new Error('An object could not be cloned.');
    return encodeObject(value, (item) => encode(item, [...parents, value]));
  }

  function encodeObject(value: object, encodeItem: (item: unknown) => Wire): Wire {
    if (Array.isArray(value)) return ['array', ...Array.from(value, encodeItem)];
    if (value instanceof Date) return ['date', value.getTime()];
    if (value instanceof Set) return ['set', ...Array.from(value, encodeItem)];
    if (value instanceof Map) return ['map', ...Array.from(value, encodeItem)];
    if (value instanceof Error) return ['error', value.name, value.message, value.stack ?? ''];
    const type = Object.prototype.toString.call(value).slice(8, -1);
    if (value instanceof ArrayBuffer) return ['binary', type, toBase64(new Uint8Array(value))];
    if (ArrayBuffer.isView(value))
      return ['binary', type, toBase64(new Uint8Array(value.buffer, value.byteOffset, value.byteLength))];
    if (type !== 'Object') throw new Error('An object could not be cloned.');
    return Object.fromEntries(Object.entries(value).map(([key, item]) => [key, encodeItem(item)]));
  }

  // Pages have no `Buffer`, and Node.js lacks the new methods of `Uint8Array`.
  function toBase64(bytes: Uint8Array & { toBase64?(): string }): string {
    return (
      bytes.toBase64?.() ?? Buffer.from(bytes.buffer, bytes.byteOffset, bytes.byteLength).toString('base64')
    );
  }

  function fromBase64(text: string): Uint8Array<ArrayBuffer> {
    const { fromBase64: read } = Uint8Array as { fromBase64?(text: string): Uint8Array<ArrayBuffer> };
    return read?.(text) ?? new Uint8Array(Buffer.from(text, 'base64'));
  }

  return {
    encode: (value: unknown): string => JSON.stringify(encode(value, [])),
    decode: (text: string): unknown => decode(JSON.parse(text)),
  };
}
