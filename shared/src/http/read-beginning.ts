/** Reads at most `maxBytes` of a body and cancels the rest. */
export async function readBeginning(
  body: ReadableStream<Uint8Array<ArrayBuffer>>,
  maxBytes: number,
): Promise<Uint8Array<ArrayBuffer>[]> {
  const reader = body.getReader();
  const chunks: Uint8Array<ArrayBuffer>[] = [];
  let remaining = maxBytes;
  try {
    while (remaining > 0) {
      const { done, value } = await reader.read();
      if (done) break;
      const chunk = value.subarray(0, remaining);
      chunks.push(chunk);
      remaining -= chunk.byteLength;
    }
    return chunks;
  } finally {
    reader.cancel().catch(() => {});
    reader.releaseLock();
  }
}
