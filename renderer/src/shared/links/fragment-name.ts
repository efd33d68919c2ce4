/** The name of the place that the end of a link leads to: "#a%20b" leads to "a b". */
export function fragmentName(hash: string): string {
  return decodeAddress(hash.slice(1));
}

/** People also write "100%", which stays as it is. */
export function decodeAddress(text: string): string {
  try {
    return decodeURIComponent(text);
  } catch {
    return text;
  }
}
