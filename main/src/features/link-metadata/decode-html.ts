/** Many pages, Korean ones above all, are not in UTF-8 and say so in their headers or in their first lines. */
export function decodeHtml(bytes: Uint8Array, contentType: string): string {
  const beginning = new TextDecoder('latin1').decode(bytes.subarray(0, 1024));
  const charset = charsetIn(contentType) ?? charsetIn(beginning);
  try {
    return new TextDecoder(charset).decode(bytes);
  } catch {
    return new TextDecoder().decode(bytes);
  }
}

function charsetIn(text: string): string | undefined {
  return /charset\s*=\s*["']?([\w-]+)/i.exec(text)?.[1];
}
