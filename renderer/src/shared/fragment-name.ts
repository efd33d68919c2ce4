/** The name of the place that the end of a link leads to: "#a%20b" leads to "a b". People also write "#100%". */
export function fragmentName(hash: string): string {
  const name = hash.slice(1);
  try {
    return decodeURIComponent(name);
  } catch {
    return name;
  }
}
