/** The Content-Disposition of an answer that is to be kept as a file of this name. */
export function attachment(filename: string): string {
  return `attachment; filename*=UTF-8''${encodeURIComponent(filename).replace(/['()*]/g, escape)}`;
}
