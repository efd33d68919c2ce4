/** A file that a web page wants to save, though the user has not clicked for it. */
export interface OfferedDownload {
  name: string;
  /** Where it comes from. */
  host: string;
}
