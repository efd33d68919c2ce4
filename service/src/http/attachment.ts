/** A Content-Disposition header that makes browsers save the answer under this name. */
export function attachment(filename: string): string {
  return `attachment; filename*=UTF-8''${encodeURIComponent(filename).replace(/['()*]/g, escape)}`;
}
