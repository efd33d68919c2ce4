/** The address of what the PDF library loads by name while it runs. */
export function engineFile(path: string): string {
  return new URL(`assets/pdf/${path}`, document.baseURI).href;
}
